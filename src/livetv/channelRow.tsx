/*
 * Draws one channel in a long list: number, logo, name, the running programme with its progress,
 * and a heart beside it. The list passes in the row, the minute and the callbacks; the programmes
 * come from a hook that takes the provider, the channel and that minute. Playing, toggling the
 * favourite and focus all go back through callbacks with the whole row, so nothing is stored here.
 * The height depends only on theme scaling and platform, not on the channel. Numbers longer than
 * four digits shrink to stay in their column: six digits get four sixths of the normal size.
 */
import { memo } from 'react';
import { Text, View } from 'react-native';
import { useNowNext } from '@/iptv/hooks';
import type { ProviderChannel } from '@/iptv/merged';
import { isTV } from '@/theme/flags';
import { font, heightWithText, scaled, scriptStyle } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { isTvModern } from '@/theme/tvLook';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { PlateIcon, TvFocusPlate } from '@/ui/tvPlates';
import { ChannelLogo } from './channelLogo';
import { clock } from './clockTexts';
import { ProgressTrack } from './progressTrack';

/** Every row is as high, whatever it says: so the list knows where each of 200,000 stands. */
export const channelRowHeight = () => heightWithText(scaled(isTV ? 64 : 72), scaled(isTV ? 42 : 58));
/**
 * The logo's plate is `ROW_LOGO` high and 1.4 times as wide, so a change here also takes width
 * from the name.
 */
export const ROW_LOGO = scaled(isTV ? 36 : 40);
/**
 * Width and height of the heart's button; half of it is the radius of its focus plate, which keeps
 * that plate round.
 */
const HEART = scaled(isTV ? 36 : sizes.iconButton);
const LONG_PRESS_MS = 450;
const HINT = 'Plays the channel. Long press to add it to Favourites or remove it.';

/**
 * `memo` compares these props by identity. A new `row` object or a new callback with each render
 * of the list would draw every mounted row again.
 */
export type ChannelRowProps = {
  row: ProviderChannel;
  favourite: boolean;
  /** The player has it now. */
  playing: boolean;
  /** The time, to the minute. */
  now: number;
  /**
   * Only hides or shows the third line of text. The spoken label names the next programme either
   * way.
   */
  showNext: boolean;
  /** Some of the list's channels have a number. */
  numbered: boolean;
  /** Where the list joins several providers. */
  providerLabel?: string;
  /**
   * The three callbacks take the row as an argument, so the list can hand the same functions to
   * all its rows instead of making closures for each.
   */
  onPlay(row: ProviderChannel): void;
  onToggleFavourite(row: ProviderChannel): void;
  onFocusRow(row: ProviderChannel): void;
};

/** Long lists have numbers of six digits: all fit into the same column. */
const numberSize = (number = 0) =>
  scaled(Math.min(type.subheadline.fontSize, (4 * type.subheadline.fontSize) / String(number).length));

/**
 * Only null and undefined count as no number: channel 0 named "Info" gives "0 Info", and without a
 * number it is just "Info".
 */
export const numberedName = ({ number, name }: { number?: number | null; name: string }): string =>
  number === undefined || number === null ? name : `${number} ${name}`;

// The list is drawn with each step of its scrolling; only rows that changed are.
export const ChannelRow = memo(function ChannelRow({
  row,
  favourite,
  playing,
  now,
  showNext,
  numbered,
  providerLabel,
  onPlay,
  onToggleFavourite,
  onFocusRow,
}: ChannelRowProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const { channel, providerId } = row;
  // Either may be missing. Without a running programme the second line falls back to the channel's
  // group, or to "Live" when that is empty.
  const { now: running, next } = useNowNext(providerId, channel, now);
  // What a screen reader says for the whole row. Parts that don't apply are falsy and are filtered
  // out before joining, so channel 7 "News", playing and a favourite, reads "7 News. Playing.
  // Favourite".
  const label = [
    numberedName(channel),
    providerLabel && `from ${providerLabel}`,
    playing && 'Playing',
    running && `Now: ${running.title}`,
    next && `Next at ${clock(next.start)}: ${next.title}`,
    favourite && 'Favourite',
  ];
  // The outer view takes the full height that `channelRowHeight` promises. The touchable inside is
  // `spacing.xs` lower, so the lit backgrounds of neighbouring rows don't touch.
  const height = channelRowHeight();
  return (
    <View style={[styles.row, { height }]}>
      <Touchable
        kind="row"
        radius={radius.md}
        delayLongPress={LONG_PRESS_MS}
        accessibilityRole="button"
        accessibilityLabel={label.filter(Boolean).join('. ')}
        accessibilityHint={isTV ? undefined : HINT}
        onPress={() => onPlay(row)}
        onLongPress={() => onToggleFavourite(row)}
        onFocus={() => onFocusRow(row)}
        containerStyle={styles.fill}
        style={({ pressed, hovered }) => [
          styles.main,
          { height: height - spacing.xs },
          (pressed || hovered) && styles.lit,
        ]}
      >
        {numbered && (
          <Text
            numberOfLines={1}
            allowFontScaling={false}
            style={[styles.number, { fontSize: numberSize(channel.number) }]}
          >
            {channel.number}
          </Text>
        )}
        <ChannelLogo uri={channel.logo} name={channel.name} size={ROW_LOGO} />
        <View style={styles.body}>
          <View style={styles.line}>
            {playing && <Icon name="play.fill" size={scaled(iconSize.xs)} color={c.accent} />}
            <Text
              numberOfLines={1}
              style={[styles.name, scriptStyle(channel.name, styles.name), playing && styles.playing]}
            >
              {channel.name}
            </Text>
            {isTV && favourite && <Icon name="heart.fill" size={scaled(iconSize.xs)} color={c.accent} />}
            {!!providerLabel && (
              <Text numberOfLines={1} style={styles.provider}>
                {providerLabel}
              </Text>
            )}
          </View>
          {running ? (
            <View style={styles.line}>
              <Text numberOfLines={1} style={[styles.now, scriptStyle(running.title, styles.now)]}>
                {running.title}
              </Text>
              <ProgressTrack programme={running} now={now} width={scaled(36)} />
            </View>
          ) : (
            <Text numberOfLines={1} style={[styles.now, styles.muted]}>
              {channel.group || 'Live'}
            </Text>
          )}
          {showNext && next && (
            <Text numberOfLines={1} style={styles.next}>
              {`${clock(next.start)}  ${next.title}`}
            </Text>
          )}
        </View>
      </Touchable>
      <Heart row={row} favourite={favourite} onPress={onToggleFavourite} onFocus={onFocusRow} />
    </View>
  );
});

/**
 * Both callbacks are the row's own, passed on unchanged: a press here toggles the favourite just
 * as a long press on the row does.
 */
type HeartProps = {
  row: ProviderChannel;
  favourite: boolean;
  onPress(row: ProviderChannel): void;
  onFocus(row: ProviderChannel): void;
};

/**
 * Stands beside the row's touchable and not within it, so a press on the heart doesn't also play
 * the channel, and a TV can focus it on its own. Its focus reports the same row, so moving between
 * the two parts keeps the same channel.
 */
function Heart({ row, favourite, onPress, onFocus }: HeartProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const icon = favourite ? 'heart.fill' : 'heart';
  // A favourite keeps the accent colour under focus too; for the others the focus colour is left
  // to `PlateIcon`.
  const color = favourite ? c.accent : c.text3;
  const size = scaled(20);
  const { name } = row.channel;
  return (
    <Touchable
      kind={isTvModern ? 'plain' : 'icon'}
      ring={!isTvModern}
      radius={radius.pill}
      hitSlop={8}
      accessibilityRole="button"
      accessibilityLabel={favourite ? `Remove ${name} from Favourites` : `Add ${name} to Favourites`}
      accessibilityState={{ selected: favourite }}
      onPress={() => onPress(row)}
      onFocus={() => onFocus(row)}
      style={styles.heart}
    >
      <TvFocusPlate radius={HEART / 2} />
      {isTvModern ? (
        <PlateIcon name={icon} size={size} rest={color} focus={favourite ? c.accent : undefined} />
      ) : (
        <Icon name={icon} size={size} color={color} />
      )}
    </Touchable>
  );
}

/**
 * `as const` keeps 'row' and 'center' as literal types; widened to string they wouldn't fit the
 * style types.
 */
const line = { flexDirection: 'row', alignItems: 'center' } as const;

const makeStyles = createStyles(({ c }) => ({
  // The list cuts what reaches beyond it, such as the ring around a focused heart.
  row: { ...line, gap: isTV ? scaled(spacing.xs) : 0, paddingRight: isTV ? scaled(spacing.sm) : 0 },
  fill: { flex: 1 },
  main: {
    ...line,
    gap: scaled(spacing.md),
    paddingHorizontal: scaled(spacing.sm),
    borderRadius: radius.md,
  },
  lit: { backgroundColor: c.surface2 },
  number: {
    ...font(type.subheadline, { tabular: true }),
    width: scaled(34),
    textAlign: 'right',
    color: c.text2,
  },
  body: { flex: 1 },
  line: { ...line, gap: scaled(spacing.sm) },
  name: { ...font(type.headline), color: c.text, flexShrink: 1 },
  playing: { color: c.accent },
  provider: {
    ...font(type.caption2),
    color: c.text2,
    backgroundColor: c.surface3,
    borderRadius: radius.xs,
    paddingHorizontal: scaled(6),
    paddingVertical: scaled(2),
    maxWidth: scaled(120),
    flexShrink: 0,
    overflow: 'hidden',
  },
  now: { ...font(type.subheadline), color: c.text2, flexShrink: 1 },
  muted: { color: c.text3 },
  next: { ...font(type.caption1, { tabular: true }), color: c.text3 },
  heart: { width: HEART, height: HEART, alignItems: 'center', justifyContent: 'center' },
}));
