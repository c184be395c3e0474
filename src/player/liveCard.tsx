import { useEffect, useState } from 'react';
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import type { LiveChannelRef, LiveSource } from '@/iptv/playRequests';
import { ChannelLogo } from '@/livetv/channelLogo';
import { clock, timeLeft, timeRange } from '@/livetv/clockTexts';
import { ProgressTrack } from '@/livetv/progressTrack';
import { isTV } from '@/theme/flags';
import { font, scaled, withAlpha } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { mediaColors, radius, spacing, type } from '@/theme/tokens';
import { tv } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { c } from './tokens';

const FIRST_TICK_MS = 1500;
const TICK_MS = 15_000;
/** A guide that is still on its way is looked for this often. */
const LOOK_MS = 300;

type LiveChannelCardProps = {
  channel: LiveChannelRef;
  source: LiveSource;
  /** What can be done with it, or how it is. */
  tag?: string | null;
  /** It plays now. */
  live: boolean;
  focused?: boolean;
  style?: StyleProp<ViewStyle>;
};

/** Which channel it is, what is on and what comes next. */
export function LiveChannelCard({
  channel,
  source,
  tag,
  live,
  focused = false,
  style,
}: LiveChannelCardProps) {
  const styles = useStyles(makeStyles);
  const { name, number, group, logo } = channel;
  const hasNumber = typeof number === 'number';
  const { now, next } = useProgrammes(channel.id, source);
  const at = useClock(channel.id);
  const left = now && timeLeft(now.stop, at);
  const label = [
    hasNumber && `Channel ${number}`,
    name,
    now && `Now: ${now.title}, ${left}`,
    next && `Next at ${clock(next.start)}: ${next.title}`,
  ];
  return (
    <View
      // On a TV it speaks for the button around it.
      accessible={!isTV}
      accessibilityLabel={label.filter(Boolean).join('. ')}
      style={[styles.card, focused && styles.focused, style]}
    >
      <View style={styles.line}>
        {hasNumber && <Text style={styles.number}>{number}</Text>}
        <ChannelLogo uri={logo} name={name} size={scaled(isTV ? 40 : 36)} />
        <View style={styles.names}>
          <Text numberOfLines={1} style={styles.name}>
            {name}
          </Text>
          {!!group && (
            <Text numberOfLines={1} style={styles.group}>
              {group}
            </Text>
          )}
        </View>
        {live && <Text style={styles.live}>LIVE</Text>}
        {!!tag && <Text style={styles.tag}>{tag}</Text>}
      </View>
      {now ? (
        <>
          <Text numberOfLines={1} style={styles.programme}>
            <Text style={styles.label}>{'NOW  '}</Text>
            <Text style={styles.times}>{`${timeRange(now.start, now.stop)}  `}</Text>
            <Text style={styles.title}>{now.title}</Text>
          </Text>
          <View style={styles.line}>
            <ProgressTrack programme={now} now={at} />
            <Text style={styles.times}>{left}</Text>
          </View>
        </>
      ) : (
        <Text style={styles.none}>No guide for this channel.</Text>
      )}
      {next && (
        <Text numberOfLines={1} style={styles.programme}>
          <Text style={styles.label}>{'NEXT  '}</Text>
          <Text style={styles.times}>{`${clock(next.start)}  `}</Text>
          {next.title}
        </Text>
      )}
    </View>
  );
}

function useProgrammes(id: string, source: LiveSource) {
  const look = () => ({ id, source, ...(source.nowNext?.(id) ?? { now: null, next: null }) });
  const [known, setKnown] = useState(look);
  const isOther = known.id !== id || known.source !== source;
  if (isOther) setKnown(look());
  const isMissing = !known.now && !known.next && !!source.nowNext;
  useEffect(() => {
    if (!isMissing) return;
    const timer = setInterval(() => {
      const found = source.nowNext?.(id);
      if (found?.now || found?.next) setKnown({ id, source, ...found });
    }, LOOK_MS);
    return () => clearInterval(timer);
  }, [id, source, isMissing]);
  return isOther ? { now: null, next: null } : known;
}

/** The time for progress and what is left. */
function useClock(id: string): number {
  const [at, setAt] = useState(Date.now);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each channel begins it anew
  useEffect(() => {
    const tick = () => setAt(Date.now());
    const first = setTimeout(tick, FIRST_TICK_MS);
    const timer = setInterval(tick, TICK_MS);
    return () => {
      clearTimeout(first);
      clearInterval(timer);
    };
  }, [id]);
  return at;
}

const makeStyles = createStyles(() => ({
  card: {
    padding: scaled(spacing.md),
    gap: scaled(spacing.sm),
    borderRadius: scaled(radius.lg),
    borderCurve: 'continuous',
    backgroundColor: withAlpha(c.surface, 0.92),
    ...(isTV && { borderWidth: tv.focusRingWidth, borderColor: mediaColors.transparent }),
  },
  focused: { borderColor: mediaColors.white },
  line: { flexDirection: 'row', alignItems: 'center', gap: scaled(spacing.md) },
  number: { ...font(type.title3, { tabular: true }), color: c.text2 },
  names: { flex: 1 },
  name: { ...font(type.headline), color: c.text },
  group: { ...font(type.footnote), color: c.text2 },
  live: {
    ...font(type.caption1),
    fontWeight: '700',
    letterSpacing: 0.6,
    color: c.accent,
    ...(!isTvModern && {
      color: c.onAccent,
      backgroundColor: c.accent,
      borderRadius: scaled(radius.xs),
      paddingHorizontal: scaled(6),
      paddingVertical: scaled(2),
      overflow: 'hidden',
    }),
  },
  tag: { ...font(type.caption1), color: c.text2 },
  programme: { ...font(type.subheadline), color: c.text },
  label: { ...font(type.caption1), fontWeight: '700', letterSpacing: 0.6, color: c.accent },
  times: { ...font(type.caption1, { tabular: true }), color: c.text2 },
  title: { fontWeight: '600' },
  none: { ...font(type.subheadline), color: c.text3 },
}));
