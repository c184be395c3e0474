import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { onMenuKey } from '@/actions/itemMenu';
import { isTV } from '@/theme/flags';
import { titleLines } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { mediaColors, radius, type } from '@/theme/tokens';
import { lengthLabel } from '@/ui/format';
import { Touchable } from '@/ui/touchable';
import { tvFocusRest } from './billboard';
import { LengthPill } from './lengthPill';
import { PlainArt, type PlainKind } from './plainArt';
import { ProgressBar } from './tileMarks';
import { TileCaption, TileFocusFill, TvArtRing, tvTileRadius } from './tvCaption';

/** An entry that no Jellyfin server has: of an extension, or of a provider of films and series. */
export type PlainTileData = {
  /** Unique in its list. */
  key: string;
  id: string;
  kind: PlainKind;
  title: string;
  subtitle?: string | null;
  /** A web address. */
  poster?: string | null;
  /** How much was seen, from 0 to 1. */
  progress?: number | null;
  /** A word on the picture, such as "LIVE". */
  badge?: string | null;
  /** In seconds; none for what is live. */
  duration?: number | null;
};

export type PlainTileProps = {
  data: PlainTileData;
  width: number;
  aspectRatio?: number;
  onPress?(data: PlainTileData): void;
  onLongPress?(data: PlainTileData): void;
  /** On a TV the screen's focus begins here. */
  firstFocus?: boolean;
  onFocus?(data: PlainTileData, index: number): void;
  /** Its place in the row, for onFocus. */
  index?: number;
};

const POSTER = 2 / 3;
const CORNER = tvTileRadius(radius.md);

// A list calls for its tiles again when it scrolls or grows; only those whose entry changed are drawn.
export const PlainTile = memo(function PlainTile({
  data,
  width,
  aspectRatio = POSTER,
  onPress,
  onLongPress,
  firstFocus,
  onFocus,
  index = 0,
}: PlainTileProps) {
  const { id, kind, title, subtitle, poster, badge, duration } = data;
  const progress = data.progress ?? null;
  const openMenu = onLongPress && (() => onLongPress(data));
  const menuKey = openMenu && onMenuKey(openMenu);
  const artHeight = width / aspectRatio;
  const label = [
    title,
    subtitle,
    badge,
    lengthLabel(duration),
    progress !== null && `${Math.round(progress * 100)} percent watched`,
  ]
    .filter(Boolean)
    .join(', ');

  const content = (
    <>
      <TileFocusFill artHeight={artHeight} radius={radius.md} />
      <TvArtRing radius={CORNER} artHeight={artHeight} />
      <View>
        <PlainArt
          uri={poster}
          name={title}
          id={id}
          kind={kind}
          width={width}
          aspectRatio={aspectRatio}
          rounded={CORNER}
          showTitle={progress === null}
        />
        {!!badge && (
          <View style={[styles.badge, { maxWidth: width * 0.8 }]}>
            <Text numberOfLines={1} style={styles.badgeText}>
              {badge}
            </Text>
          </View>
        )}
        <LengthPill seconds={duration} aboveProgress={progress !== null} />
        {progress !== null && <ProgressBar fraction={progress} />}
      </View>
      <TileCaption title={title} sub={subtitle} lines={titleLines()} />
    </>
  );

  // A TV's page follows the focus: what can't have it might never be seen.
  if (!onPress && !onLongPress && !isTV)
    return (
      <View accessible accessibilityLabel={label} style={{ width }}>
        {content}
      </View>
    );
  return (
    <Touchable
      kind="tile"
      radius={CORNER}
      ring={!isTV}
      firstFocus={firstFocus}
      accessibilityRole={onPress && 'button'}
      accessibilityLabel={label}
      onPress={onPress && (() => onPress(data))}
      onLongPress={openMenu}
      onFocus={() => {
        menuKey?.onFocus();
        onFocus?.(data, index);
      }}
      onBlur={() => {
        menuKey?.onBlur();
        tvFocusRest.drop(data);
      }}
      style={{ width }}
    >
      {content}
    </Touchable>
  );
});

const styles = StyleSheet.create({
  badge: {
    position: 'absolute',
    top: scaled(6),
    left: scaled(6),
    minHeight: scaled(22),
    paddingHorizontal: 8,
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: mediaColors.badgeFill,
    pointerEvents: 'none',
  },
  badgeText: { ...font(type.footnote), fontWeight: '600', color: mediaColors.white },
});
