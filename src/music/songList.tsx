import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { openItemMenu } from '@/actions/itemMenu';
import { RowList, type RowListProps } from '@/browse/rowList';
import { TrackRow } from '@/browse/trackRow';
import { usePlayAmong } from './playAmong';

type SongListProps = Omit<RowListProps<BaseItemDto>, 'items' | 'keyOf' | 'renderRow'> & {
  items: BaseItemDto[];
  /** What the songs belong to, for the player to name. */
  context?: BaseItemDto;
};

/** Songs one below the other; the one that is pressed plays, and the others follow. */
export function SongList({ items, context, ...list }: SongListProps) {
  const play = usePlayAmong(items, context);
  return (
    <RowList
      {...list}
      items={items}
      keyOf={({ Id }, index) => Id ?? String(index)}
      renderRow={(song, index) => (
        <TrackRow
          item={song}
          index={index}
          showArt
          queue="both"
          last={index === items.length - 1}
          onPress={play}
          onLongPress={openItemMenu}
        />
      )}
    />
  );
}
