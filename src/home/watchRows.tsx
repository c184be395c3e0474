import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useNextUp, useResume } from '@/api/homeHooks';
import { ItemRow } from '@/browse/itemRow';
import { useOpenItem } from '@/navigation/openItem';
import { player } from '@/playback/player';
import { isTV } from '@/theme/flags';
import { remainingLabel } from '@/ui/format';
import { episodeLine } from './billboardFacts';
import { useHomeSettings } from './homeSettings';

// What the user is in the middle of.

/** Undefined leaves the tile its own line. */
const episodeSubtitle = (item: BaseItemDto): string | undefined =>
  item.Type === 'Episode' ? episodeLine(item) : undefined;

const continueSubtitle = (item: BaseItemDto): string | undefined =>
  episodeSubtitle(item) ?? (isTV ? (remainingLabel(item) ?? undefined) : undefined);

/** On a TV a press goes straight on with it, and a long press opens its page. */
function useWatchNowPress() {
  const openItem = useOpenItem();
  return isTV ? { onPress: (item: BaseItemDto) => player.play({ item }), onLongPress: openItem } : {};
}

export function ContinueWatching() {
  const resume = useResume('Video');
  return (
    <ItemRow
      title="Continue watching"
      items={resume.data}
      // Where nothing can be resumed, the focus would begin on the message above.
      preferredFocus={!resume.data && !!resume.error}
      shape="thumb"
      titleOnArt
      tileSubtitle={continueSubtitle}
      isLoading={resume.isPending}
      error={resume.error}
      onRetry={resume.refetch}
      {...useWatchNowPress()}
    />
  );
}

export function NextUp() {
  const nextUp = useNextUp();
  return (
    <ItemRow
      title="Next up"
      items={nextUp.data}
      shape="thumb"
      tileSubtitle={episodeSubtitle}
      isLoading={nextUp.isPending}
      error={nextUp.error}
      onRetry={nextUp.refetch}
      {...useWatchNowPress()}
    />
  );
}

export const ContinueListening = () => useHomeSettings(({ music }) => music) && <Listening />;

function Listening() {
  const resume = useResume('Audio');
  return (
    <ItemRow
      title="Continue listening"
      items={resume.data}
      shape="square"
      isLoading={resume.isPending}
      error={resume.error}
      onRetry={resume.refetch}
    />
  );
}
