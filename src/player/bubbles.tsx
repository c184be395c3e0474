/*
 * Shows what a press, a tap or a hold does to the position as a small text at the left or right
 * edge of the picture. `SeekBubbles` reads three separate fields of the player screen's state, so
 * more than one bubble can stand at the same time. Nothing here starts or ends a bubble: each
 * stays as long as its field says so, and the text is worked out anew on every change.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text } from 'react-native';
import Animated, { FadeIn, FadeOut, useReducedMotion } from 'react-native-reanimated';
import { font } from '@/theme/text';
import { iconSize, motion, radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Glass } from '@/ui/glass';
import { Icon } from '@/ui/icon';
import { usePlayerInsets } from './metrics';
import { usePlayerScreen } from './screenState';
import type { Side } from './tapZones';
import { c, playerTvModern, pt } from './tokens';

/** Tell how far a press or a tap has moved the title, on the side it went to. */
export function SeekBubbles() {
  const remote = usePlayerScreen((state) => state.seekFeedback);
  const tap = usePlayerScreen((state) => state.tapSeek);
  const hold = usePlayerScreen((state) => state.holdFeedback);
  // The key of a press carries `remote.key`, so a new value there mounts a fresh bubble. The key
  // of a tap carries just the side: further taps on that side change the text in place, and a
  // change of side mounts a new one.
  return (
    <>
      {remote && (
        <Bubble key={`press ${remote.key}`} side={remote.side}>
          <Label>{secondsText(remote)}</Label>
        </Bubble>
      )}
      {tap.phase === 'seeking' && (
        <Bubble key={`tap ${tap.side}`} side={tap.side} arrow>
          <Label>{secondsText(tap)}</Label>
        </Bubble>
      )}
      {hold && (
        <Bubble
          side={hold.dir < 0 ? 'left' : 'right'}
          arrow
          spoken={`${hold.dir < 0 ? 'Rewind' : 'Fast forward'} ${hold.speed} times`}
        >
          <Label>{`${hold.speed}×`}</Label>
        </Bubble>
      )}
    </>
  );
}

/**
 * `seconds` is a plain amount and the side gives the sign: left with 10 reads "−10 s", right with
 * 10 reads "+10 s".
 */
const secondsText = ({ side, seconds }: { side: Side; seconds: number }) =>
  `${side === 'left' ? '\u2212' : '+'}${seconds} s`;

const Label = ({ children }: { children: string }) => <Text style={styles.text}>{children}</Text>;

type BubbleProps = { side: Side; arrow?: boolean; spoken?: string; children: ReactNode };

/**
 * `spoken` does more than label the bubble: it also turns the fades off and has screen readers
 * announce it politely.
 */
function Bubble({ side, arrow = false, spoken, children }: BubbleProps) {
  // Used under the name of the side, so a left bubble gets `left: inset` and a right one `right:
  // inset`.
  const inset = usePlayerInsets().side + spacing.xl;
  // A held key changes the text of its bubble all the time: it comes and goes at once.
  const fades = !useReducedMotion() && !isTvModern && !spoken;
  // Drawn on the outer side of the text: before it on the left, after it on the right.
  const icon = (name: 'backward.fill' | 'forward.fill') => (
    <Icon name={name} size={isTvModern ? u(24) : pt(iconSize.sm)} color={c.textOnMedia} />
  );
  return (
    <Animated.View
      entering={fades ? FadeIn.duration(motion.duration.press) : undefined}
      exiting={fades ? FadeOut.duration(motion.duration.fast) : undefined}
      accessibilityLabel={spoken}
      accessibilityLiveRegion={spoken ? 'polite' : 'none'}
      style={[styles.place, { [side]: inset }]}
    >
      <Glass style={styles.bubble}>
        {arrow && side === 'left' && icon('backward.fill')}
        {children}
        {arrow && side === 'right' && icon('forward.fill')}
      </Glass>
    </Animated.View>
  );
}

/**
 * Without `pointerEvents: 'none'` a bubble would catch the next tap of a series.
 */
const styles = StyleSheet.create({
  place: { position: 'absolute', top: '45%', pointerEvents: 'none' },
  bubble: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: pt(spacing.sm),
    borderRadius: isTvModern ? u(playerTvModern.boxRadius) : radius.pill,
    paddingHorizontal: isTvModern ? u(24) : pt(spacing.lg),
    paddingVertical: isTvModern ? u(12) : pt(spacing.sm),
  },
  text: isTvModern
    ? { ...tvFont(tvm.type.meta, { tabular: true }), color: c.textOnMedia }
    : { ...font(type.headline, { tabular: true }), color: c.textOnMedia },
});
