import { StyleSheet, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { useDownloadStatus } from '@/downloads/hooks';
import { isCatalogSong, sameSong, useCatalogLinks } from '@/downloads/links';
import type { DownloadStatus } from '@/downloads/status';
import { usePlayerStore } from '@/playback/store';
import { scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize, mediaColors, radius, sizes } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { useDownloadArrival } from './popIn';
import { ProgressRing } from './progressRing';

/** Whether a song is the one in the player. A paused song is "playing" too: the mark names it. */
export type SongMark = 'playing' | 'loading' | 'none';

export function useSongMark(songId: string | null | undefined): SongMark {
  const links = useCatalogLinks();
  return usePlayerStore(({ now, status }) => {
    if (!songId || !now || !sameSong(links, now.item.Id, songId)) return 'none';
    return status === 'loading' && isCatalogSong(now.item) ? 'loading' : 'playing';
  });
}

/** What is read out of a download's state. */
export function downloadLabel({ state, progress = 0 }: DownloadStatus): string | null {
  switch (state) {
    case 'completed':
      return 'downloaded';
    case 'downloading':
      return `downloading ${Math.round(progress * 100)} percent`;
    case 'queued':
      return 'waiting to download';
    case 'paused':
      return 'download paused';
    case 'failed':
      return 'download failed';
    default:
      return null;
  }
}

type GlyphProps = {
  /** An item, or a downloaded collection. */
  id: string | null | undefined;
  size?: number;
  /** Shown in place of the store's state for the id. */
  status?: DownloadStatus;
};

/** The state of a download, beside a list row. */
export function DownloadGlyph({ id, size = 16, status }: GlyphProps) {
  const { c } = useTheme();
  const stored = useDownloadStatus(id);
  const { state, progress = 0 } = status ?? stored;
  const arrival = useDownloadArrival(id, state);
  const side = scaled(size);
  switch (state) {
    case 'none':
      return null;
    case 'completed':
      return (
        <Animated.View style={arrival}>
          <Icon name="arrow.down.circle.fill" size={side} color={c.accent} />
        </Animated.View>
      );
    case 'failed':
      return <Icon name="exclamationmark.triangle" size={side} color={c.danger} />;
    case 'paused':
      return <Icon name="pause.circle" size={side} color={c.text3} />;
    default:
      return (
        <ProgressRing
          size={side - 2}
          progress={progress}
          color={state === 'downloading' ? c.accent : c.text3}
          track={c.surface3}
        />
      );
  }
}

/** The state of a download, on a tile's picture. */
export function DownloadBadge({ status, id }: { status: DownloadStatus; id: string | null | undefined }) {
  const arrival = useDownloadArrival(id, status.state);
  if (status.state === 'none') return null;
  return (
    <View style={styles.badge}>
      {status.state === 'completed' ? (
        <Animated.View style={arrival}>
          <Icon name="arrow.down" size={scaled(iconSize.xs)} color={mediaColors.white} weight="bold" />
        </Animated.View>
      ) : status.state === 'failed' ? (
        <Icon
          name="exclamationmark.triangle"
          size={scaled(iconSize.xs)}
          color={mediaColors.white}
          weight="bold"
        />
      ) : status.state === 'paused' ? (
        <Icon name="pause.fill" size={scaled(iconSize.xs - 2)} color={mediaColors.white} />
      ) : (
        <ProgressRing
          size={scaled(sizes.badge) - 6}
          progress={status.progress ?? 0}
          color={mediaColors.white}
          track="rgba(255,255,255,0.3)"
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  badge: {
    position: 'absolute',
    top: sizes.badgeInset,
    right: sizes.badgeInset,
    width: scaled(sizes.badge),
    height: scaled(sizes.badge),
    borderRadius: radius.pill,
    backgroundColor: mediaColors.badgeFill,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
});
