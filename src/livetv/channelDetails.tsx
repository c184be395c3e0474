import { useEffect } from 'react';
import { Text, View, type ViewStyle } from 'react-native';
import { useNowNext } from '@/iptv/hooks';
import { iptv } from '@/iptv/iptv';
import type { ProviderChannel } from '@/iptv/merged';
import type { Programme } from '@/iptv/records';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { joined } from '@/ui/format';
import { Icon } from '@/ui/icon';
import { ChannelLogo } from './channelLogo';
import { clock, timeLeft, timeRange } from './clockTexts';
import { ProgressTrack } from './progressTrack';

/** A channel must have the focus this long before its programmes are asked for. */
const GUIDE_DELAY_MS = 200;

type ChannelDetailsProps = {
  row: ProviderChannel | null;
  /** Where the list joins several providers. */
  providerLabel?: string;
  /** The time, to the minute. */
  now: number;
  favourite: boolean;
  style: ViewStyle;
};

/** What a TV tells of the channel that has the focus. */
export function ChannelDetails({ row, style, ...about }: ChannelDetailsProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  if (row) return <Details row={row} style={style} {...about} />;
  return (
    <View style={[styles.card, styles.empty, style]}>
      <Icon name="tv" size={scaled(sizes.stateIcon)} color={c.text3} />
      <Text style={styles.emptyText}>Move to a channel to see what is on.</Text>
    </View>
  );
}

function Details({
  row: { providerId, channel },
  providerLabel,
  now,
  favourite,
  style,
}: ChannelDetailsProps & { row: ProviderChannel }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const { now: running, next } = useNowNext(providerId, channel, now);
  useEffect(() => {
    const timer = setTimeout(() => iptv.requestNowNext(providerId, [channel]), GUIDE_DELAY_MS);
    return () => clearTimeout(timer);
  }, [providerId, channel]);
  const about = joined(favourite && 'Favourite', providerLabel, channel.group);
  return (
    <View accessibilityLiveRegion="polite" style={[styles.card, style]}>
      <ChannelLogo uri={channel.logo} name={channel.name} size={scaled(60)} />
      <View style={styles.block}>
        <Text numberOfLines={2} style={styles.name}>
          {channel.number !== undefined && <Text style={styles.number}>{`${channel.number}  `}</Text>}
          {channel.name}
        </Text>
        <View style={styles.line}>
          {favourite && <Icon name="heart.fill" size={scaled(iconSize.xs)} color={c.accent} />}
          <Text numberOfLines={1} style={styles.about}>
            {about || 'Live'}
          </Text>
        </View>
      </View>
      {running ? (
        <Running programme={running} now={now} />
      ) : (
        <View style={styles.block}>
          <Text style={styles.label}>NOW</Text>
          <Text style={styles.muted}>No guide for this channel.</Text>
        </View>
      )}
      {next && (
        <View style={styles.block}>
          <Heading label="NEXT" times={clock(next.start)} />
          <Text numberOfLines={2} style={styles.nextTitle}>
            {next.title}
          </Text>
        </View>
      )}
      <View style={styles.rest} />
      <Text style={styles.hint}>Select to watch. The menu key adds it to Favourites or removes it.</Text>
    </View>
  );
}

function Heading({ label, times }: { label: string; times: string }) {
  const styles = useStyles(makeStyles);
  return (
    <Text numberOfLines={1} style={styles.label}>
      {label}
      <Text style={styles.times}>{`  ${times}`}</Text>
    </Text>
  );
}

function Running({ programme, now }: { programme: Programme; now: number }) {
  const styles = useStyles(makeStyles);
  const { start, stop, title, description } = programme;
  return (
    <View style={styles.block}>
      <Heading label="NOW" times={timeRange(start, stop)} />
      <Text numberOfLines={2} style={styles.title}>
        {title}
      </Text>
      <View style={styles.line}>
        <ProgressTrack programme={programme} now={now} />
        <Text style={styles.left}>{timeLeft(stop, now)}</Text>
      </View>
      {!!description && (
        <Text numberOfLines={3} style={styles.description}>
          {description}
        </Text>
      )}
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  card: {
    padding: scaled(spacing.lg),
    gap: scaled(spacing.lg),
    borderRadius: radius.xl,
    borderCurve: 'continuous',
    backgroundColor: c.surface,
  },
  empty: { alignItems: 'center', justifyContent: 'center' },
  emptyText: { ...font(type.subheadline), color: c.text3, textAlign: 'center' },
  block: { gap: scaled(spacing.xs) },
  line: { flexDirection: 'row', alignItems: 'center', gap: scaled(spacing.sm) },
  name: { ...font(type.title3), color: c.text },
  number: { color: c.text2, fontVariant: ['tabular-nums'] },
  about: { ...font(type.footnote), color: c.text2, flexShrink: 1 },
  label: {
    ...font(type.caption1, { tabular: true }),
    fontWeight: '700',
    letterSpacing: 0.6,
    color: c.accent,
  },
  times: { fontWeight: '400', letterSpacing: 0, color: c.text2 },
  title: { ...font(type.headline), color: c.text },
  nextTitle: { ...font(type.subheadline), color: c.text },
  left: { ...font(type.caption1, { tabular: true }), color: c.text2 },
  description: { ...font(type.footnote), color: c.text2 },
  muted: { ...font(type.subheadline), color: c.text3 },
  rest: { flex: 1 },
  hint: { ...font(type.caption1), color: c.text3 },
}));
