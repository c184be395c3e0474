import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useReducedMotion } from 'react-native-reanimated';
import { activeLine, type Lyrics } from '@/audio/lyrics';
import { audioSession } from '@/audio/session';
import { usePlayerStore } from '@/playback/store';
import { c } from '@/player/tokens';
import { isTV } from '@/theme/flags';
import { font, hasArabic, scaled, scriptStyle } from '@/theme/text';
import { radius, spacing, type } from '@/theme/tokens';
import { Touchable } from '@/ui/touchable';
import { fillWords } from './lyricFill';
import { SyncedLine } from './lyricLine';
import { useLyricsClock } from './lyricsClock';
import { ROW_INSET } from './queueRow';

/** Who scrolls by hand is left alone for this long. */
const HOLD_MS = 4000;
/** Scroll events this soon after the panel scrolled by itself are its own. */
const SETTLE_MS = 700;
/** How far down the panel the sung line stands. */
const ANCHOR = 1 / 3;
/** Room below the last line, so that it too can come up there. */
const ROOM_BELOW = 0.6;

/** The lyrics of the song that plays, which run along where they have times. */
export function LyricsPanel({ lyrics }: { lyrics: Lyrics }) {
  const { synced, lines } = lyrics;
  const active = usePlayerStore(({ position }) => activeLine(lyrics, position));
  const clock = useLyricsClock();
  const fill = !useReducedMotion();
  const { view, height, scrolling, noteLine, letFollow } = useFollowing(active, synced);
  const words = synced ? lines.map((_, at) => fillWords(lines, at)) : [];
  const alignRight = lines.some(({ text }) => hasArabic(text));
  const seek = (seconds: number) => {
    letFollow();
    audioSession().seekTo(seconds);
  };
  return (
    <ScrollView
      ref={view}
      {...scrolling}
      scrollEventThrottle={32}
      showsVerticalScrollIndicator={false}
      style={styles.panel}
      contentContainerStyle={[styles.lines, { paddingBottom: height * ROOM_BELOW }]}
    >
      {lines.map((line, at) =>
        synced ? (
          <SyncedLine
            key={at}
            index={at}
            line={line}
            words={words[at] ?? []}
            state={at < active ? 'past' : at === active ? 'active' : 'future'}
            fill={fill}
            alignRight={alignRight}
            clock={clock}
            onLine={noteLine}
            onSeek={seek}
          />
        ) : (
          <PlainLine key={at} text={line.text} alignRight={alignRight} />
        ),
      )}
    </ScrollView>
  );
}

function PlainLine({ text, alignRight }: { text: string; alignRight: boolean }) {
  const line = (
    <Text style={[styles.plain, scriptStyle(text, styles.plain, true), alignRight && styles.right]}>
      {text || '♪'}
    </Text>
  );
  if (!isTV) return <View style={styles.plainLine}>{line}</View>;
  // Nobody can scroll on a TV: the focus goes through the lines.
  return (
    <Touchable kind="row" radius={radius.md} style={[styles.plainLine, styles.tvLine]}>
      {line}
    </Touchable>
  );
}

/** Keeps the sung line in its place, unless somebody reads elsewhere. */
function useFollowing(active: number, synced: boolean) {
  const view = useRef<ScrollView>(null);
  const [height, setHeight] = useState(0);
  const still = useReducedMotion();
  const places = useRef<number[]>([]);
  const times = useRef({ byHand: Number.NEGATIVE_INFINITY, byItself: Number.NEGATIVE_INFINITY });
  const resume = useRef<ReturnType<typeof setTimeout>>(undefined);

  const follow = useEffectEvent(() => {
    const now = performance.now();
    const top = active < 0 ? 0 : places.current[active];
    if (!synced || height === 0 || top === undefined || now - times.current.byHand < HOLD_MS) return;
    times.current.byItself = now;
    view.current?.scrollTo({ y: Math.max(0, top - height * ANCHOR), animated: !still });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what moves the sung line or its place
  useEffect(follow, [active, height, synced, still]);
  useEffect(() => () => clearTimeout(resume.current), []);

  const [{ noteLine, letFollow }] = useState(() => ({
    noteLine(at: number, top: number) {
      places.current[at] = top;
    },
    letFollow() {
      times.current.byHand = Number.NEGATIVE_INFINITY;
    },
  }));
  const hold = () => {
    times.current.byHand = performance.now();
    clearTimeout(resume.current);
    resume.current = setTimeout(follow, HOLD_MS + 50);
  };
  const scrolling = {
    onLayout: ({ nativeEvent }: { nativeEvent: { layout: { height: number } } }) =>
      setHeight(nativeEvent.layout.height),
    onScrollBeginDrag: hold,
    onScroll() {
      if (performance.now() - times.current.byItself > SETTLE_MS) hold();
    },
  };
  return { view, height, scrolling, noteLine, letFollow };
}

const styles = StyleSheet.create({
  panel: { flex: 1 },
  lines: { paddingTop: scaled(spacing.lg), gap: scaled(spacing.md) },
  plainLine: { paddingVertical: scaled(spacing.xs) },
  tvLine: { paddingHorizontal: ROW_INSET },
  plain: { ...font(type.title3), color: c.textOnMediaSecondary },
  right: { textAlign: 'right', writingDirection: 'rtl' },
});
