import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import type { DownloadStatus } from '@/downloads/status';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize, mediaColors, radius, sizes, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { gradient } from '@/ui/gradient';
import { Icon } from '@/ui/icon';
import { DownloadBadge, type SongMark } from './marks';

// What lies on a tile's picture.

/** However little was seen, it shows. */
const barWidth = (fraction: number) => `${Math.max(2, Math.round(fraction * 100))}%` as const;

/** How much was seen, over the bottom of a picture; `inline` where something else places it. */
export function ProgressBar({ fraction, inline = false }: { fraction: number; inline?: boolean }) {
  const { c } = useTheme();
  return (
    <View style={[styles.track, !inline && styles.trackPlace, { backgroundColor: c.progressTrack }]}>
      <View style={[styles.progress, { width: barWidth(fraction) }]} />
    </View>
  );
}

export type TitleOnArtProps = {
  title: string;
  meta?: string | null;
  fraction: number | null;
  radius: number;
};

/** Title and second line over the bottom of a picture. */
export function TitleOnArt({ title, meta, fraction, radius: borderRadius }: TitleOnArtProps) {
  const { c } = useTheme();
  const scrim = gradient(`linear-gradient(180deg, ${c.artScrimTop} 40%, ${c.artScrimBottom} 100%)`);
  return (
    <View style={[styles.onArt, { borderRadius }, scrim]}>
      <Text
        numberOfLines={1}
        style={[styles.artTitle, scriptStyle(title, styles.artTitle), { color: c.textOnMedia }]}
      >
        {title}
      </Text>
      {!!meta && (
        <Text
          numberOfLines={1}
          style={[styles.artMeta, scriptStyle(meta, styles.artMeta), { color: c.textOnMediaSecondary }]}
        >
          {meta}
        </Text>
      )}
      {fraction !== null && (
        <View style={styles.artProgress}>
          <ProgressBar fraction={fraction} inline />
        </View>
      )}
    </View>
  );
}

export type TileBadgeProps = {
  item: BaseItemDto;
  songMark: SongMark;
  download: DownloadStatus;
  played: boolean;
  unplayed: number;
  /** Of the picture's corners. */
  radius: number;
};

/** At most one badge: the song in the player goes before a download, that before what was seen. */
export function TileBadge({ item, songMark, download, played, unplayed, radius }: TileBadgeProps) {
  const isMarked = songMark !== 'none';
  if (!isMarked && download.state !== 'none') return <DownloadBadge status={download} id={item.Id} />;
  if (!isMarked && !played && unplayed <= 0) return null;
  const mark =
    songMark === 'loading' ? (
      <Spinner />
    ) : isMarked || played ? (
      <Icon name={isMarked ? 'waveform' : 'checkmark'} size={MARK} color={mediaColors.white} weight="bold" />
    ) : (
      <Text style={styles.count}>{unplayed}</Text>
    );
  // On a light poster a number needs a ground.
  const isNumber = !isMarked && !played;
  if (!isTvModern || isNumber) return <View style={[styles.pill, isTvModern && styles.tvPill]}>{mark}</View>;
  return (
    <View style={[styles.corner, { borderTopRightRadius: radius }]}>
      <View style={styles.cornerSlot}>{mark}</View>
    </View>
  );
}

const MARK = isTvModern ? u(30) : scaled(iconSize.xs);

const Spinner = () => (
  <ActivityIndicator size="small" color={mediaColors.white} style={{ transform: [{ scale: 0.75 }] }} />
);

const INSET = scaled(sizes.progressInset);

const styles = StyleSheet.create({
  track: { height: scaled(sizes.progress), borderRadius: radius.pill, overflow: 'hidden' },
  trackPlace: { position: 'absolute', left: INSET, right: INSET, bottom: INSET },
  progress: { height: '100%', borderRadius: radius.pill, backgroundColor: mediaColors.white },
  onArt: {
    ...StyleSheet.absoluteFill,
    justifyContent: 'flex-end',
    padding: INSET,
    overflow: 'hidden',
    pointerEvents: 'none',
  },
  artTitle: { ...font(type.tileTitle), fontSize: scaled(15) },
  artMeta: { ...font(type.caption1), marginTop: sizes.tileMetaGap },
  artProgress: { marginTop: scaled(8) },
  pill: {
    position: 'absolute',
    top: sizes.badgeInset,
    right: sizes.badgeInset,
    height: scaled(sizes.badge),
    minWidth: scaled(sizes.badge),
    borderRadius: radius.pill,
    backgroundColor: mediaColors.badgeFill,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  tvPill: { top: u(12), right: u(12), height: u(40), minWidth: u(40), paddingHorizontal: u(12) },
  count: {
    color: mediaColors.white,
    ...(isTvModern
      ? { ...tvFont(tvm.type.toolbar, { tabular: true }), fontWeight: '700' }
      : { ...font(type.caption2, { tabular: true }), paddingHorizontal: 6 }),
  },
  corner: {
    position: 'absolute',
    top: 0,
    right: 0,
    width: u(132),
    height: u(132),
    overflow: 'hidden',
    pointerEvents: 'none',
    // From the corner to the middle of this square.
    ...gradient('linear-gradient(225deg, rgba(0,0,0,0.6) 0%, rgba(0,0,0,0.28) 27.5%, rgba(0,0,0,0) 50%)'),
  },
  cornerSlot: {
    position: 'absolute',
    top: u(16),
    right: u(16),
    height: u(30),
    minWidth: u(30),
    alignItems: 'center',
    justifyContent: 'center',
  },
});
