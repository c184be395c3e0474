/*
 * Feeds a hundred thousand generated tracks to a RowList, to show how it copes with a very long
 * list.
 */
import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { openItemMenu } from '@/actions/itemMenu';
import { RowList } from '@/browse/rowList';
import { TrackRow } from '@/browse/trackRow';
import { toast } from '@/ui/toast';

/**
 * Built once, when the module loads. A second is 1e7 ticks, so lengths run from 150 to 349 seconds
 * and then repeat.
 */
const SONGS: BaseItemDto[] = Array.from({ length: 100_000 }, (_, at) => ({
  Id: `song ${at + 1}`,
  Type: 'Audio',
  MediaType: 'Audio',
  Name: `Song ${at + 1}`,
  Artists: [`Artist ${(at % 900) + 1}`],
  RunTimeTicks: (150 + (at % 200)) * 1e7,
}));

const press = () => toast('Pressed');

export function Songs() {
  return (
    <RowList
      items={SONGS}
      keyOf={({ Id }) => Id ?? ''}
      renderRow={(song, index) => (
        <TrackRow item={song} index={index} showArt queue="both" onPress={press} onLongPress={openItemMenu} />
      )}
    />
  );
}
