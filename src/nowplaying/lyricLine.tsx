import { memo, useState } from 'react';
import { StyleSheet, Text, type TextStyle, useWindowDimensions, View } from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle, useDerivedValue } from 'react-native-reanimated';
import type { LyricLine } from '@/audio/lyrics';
import { c } from '@/player/tokens';
import { isTV } from '@/theme/flags';
import { font, scaled, scriptStyle } from '@/theme/text';
import { radius, spacing, type } from '@/theme/tokens';
import { Touchable } from '@/ui/touchable';
import { fillDirection, type TimedWord, wordProgress } from './lyricFill';
import { ROW_INSET } from './queueRow';

export type LineState = 'past' | 'active' | 'future';

type SyncedLineProps = {
  index: number;
  line: LyricLine;
  words: TimedWord[];
  state: LineState;
  /** Whether the words of the sung line light up one by one. */
  fill: boolean;
  alignRight: boolean;
  clock: SharedValue<number>;
  onLine(index: number, top: number): void;
  onSeek(seconds: number): void;
};

// A song has hundreds of lines. When the next one is sung, two are drawn.
export const SyncedLine = memo(function SyncedLine({
  index,
  line: { text, start },
  words,
  state,
  fill,
  alignRight,
  clock,
  onLine,
  onSeek,
}: SyncedLineProps) {
  const direction = fillDirection(text);
  const script = scriptStyle(text, styles.dim, true);
  const isFilling = state === 'active' && fill;
  const look = state === 'future' || isFilling ? styles.dim : styles.lit;
  const isRtl = direction === 'rtl';
  const { fontScale } = useWindowDimensions();
  return (
    <View onLayout={({ nativeEvent }) => onLine(index, nativeEvent.layout.y)}>
      <Touchable
        kind="row"
        radius={radius.md}
        single={false}
        accessibilityRole="button"
        accessibilityLabel={text || undefined}
        accessibilityHint="Plays from this line"
        onPress={() => onSeek(start ?? 0)}
        style={[
          styles.words,
          { columnGap: WORD_GAP * fontScale },
          isRtl && styles.fromRight,
          // In a row from the right, the beginning is on the right.
          alignRight && { justifyContent: isRtl ? 'flex-start' : 'flex-end' },
        ]}
      >
        {({ focused }) =>
          words.map((word, at) =>
            isFilling ? (
              <FillingWord
                key={at}
                word={word}
                direction={direction}
                clock={clock}
                dim={[styles.dim, script]}
                lit={[styles.lit, script]}
              />
            ) : (
              <Text key={at} style={[isTV && focused ? styles.lit : look, script]}>
                {word.text}
              </Text>
            ),
          )
        }
      </Touchable>
    </View>
  );
});

type FillingWordProps = {
  word: TimedWord;
  direction: 'ltr' | 'rtl';
  clock: SharedValue<number>;
  dim: (TextStyle | null)[];
  lit: (TextStyle | null)[];
};

/** The lit word lies over the dim one, in a box that slides over it with the clock while the word itself stands still. */
function FillingWord({ word: { text, start, end }, direction, clock, dim, lit }: FillingWordProps) {
  const [width, setWidth] = useState(0);
  const side = direction === 'rtl' ? 1 : -1;
  const hidden = useDerivedValue(() => side * (1 - wordProgress(start, end, clock.get())) * (width + 1));
  const box = useAnimatedStyle(() => ({ transform: [{ translateX: hidden.get() }] }));
  const still = useAnimatedStyle(() => ({ transform: [{ translateX: -hidden.get() }] }));
  return (
    <View onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
      <Text style={dim}>{text}</Text>
      {width > 0 && (
        <Animated.View aria-hidden style={[styles.box, { width: width + 1 }, box]}>
          <Animated.Text numberOfLines={1} style={[lit, { width: width + 1 }, still]}>
            {text}
          </Animated.Text>
        </Animated.View>
      )}
    </View>
  );
}

const line = font(type.title2);
/** As wide as the blank of the same letters. */
const WORD_GAP = Math.round((line.fontSize ?? 22) * 0.28);

const styles = StyleSheet.create({
  words: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    paddingVertical: scaled(spacing.xs),
    // On a TV a line lights up as the queue's rows do.
    paddingHorizontal: isTV ? ROW_INSET : 0,
  },
  fromRight: { flexDirection: 'row-reverse' },
  dim: { ...line, color: 'rgba(255,255,255,0.45)' },
  lit: { ...line, color: c.textOnMedia },
  box: { position: 'absolute', top: 0, bottom: 0, left: 0, overflow: 'hidden', pointerEvents: 'none' },
});
