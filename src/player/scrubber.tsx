import { type ReactNode, type Ref, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import { clamp, useAnimatedReaction, withSpring } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import type { ImageServer } from '@/accounts/session';
import { type Chapter, chapterMarks } from '@/playback/chapters';
import { useShownPosition } from '@/playback/groupGates';
import { usePlayerStore } from '@/playback/store';
import type { TrickplayInfo } from '@/playback/trickplay';
import { isTV } from '@/theme/flags';
import { motion, spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvFocusGuide } from '@/tvfocus/page';
import { spokenTime } from '@/ui/format';
import { Touchable } from '@/ui/touchable';
import { ScrubberThumb, ScrubberTrack } from './scrubberTrack';
import { ScrubPreview } from './scrubPreview';
import { type SeekBar, useSeekBar } from './seekBar';
import { player, playerTvModern } from './tokens';

/** Times in seconds. */
export type ScrubberProps = {
  position: number;
  /** 0 while it isn't known. */
  duration: number;
  buffered: number;
  playing: boolean;
  chapters: Chapter[];
  trickplay: TrickplayInfo | null;
  server: ImageServer | null;
  itemId: string;
  mediaSourceId?: string;
  /** Room between each end of the bar and the edge of the screen, into which the preview may reach. */
  gutter: number;
  onSeek: (seconds: number) => void;
  /** True when a finger takes the thumb, false when it lets go. */
  onScrubbing: (scrubbing: boolean) => void;
  /** Where the remote has moved the thumb to; null while it follows the position. */
  tvTarget?: number | null;
  onTvFocus?: (focused: boolean) => void;
  onTvSelect?: () => void;
  tvRef?: Ref<View>;
  tvPreferredFocus?: boolean;
};

const SPRING = motion.spring.snappy;
/** How far above and below the band a finger still takes the thumb. */
const REACH = { top: spacing.lg, bottom: spacing.lg };
const STEP_S = 15;

/** The seek bar of the players. Of its parts only the spoken time is drawn anew as the position moves. */
export function Scrubber({
  position,
  duration,
  buffered,
  playing,
  chapters,
  trickplay,
  server,
  itemId,
  mediaSourceId,
  gutter,
  onSeek,
  onScrubbing,
  tvTarget = null,
  onTvFocus,
  onTvSelect,
  tvRef,
  tvPreferredFocus,
}: ScrubberProps) {
  const [width, setWidth] = useState(0);
  const [touched, setTouched] = useState<number | null>(null);
  const marks = chapterMarks(chapters, duration);
  const bar = useSeekBar({ position, duration, buffered, playing, tvTarget, marks });
  const previewed = touched ?? tvTarget;
  const spoken = `${spokenTime(position)} of ${spokenTime(duration)}`;
  const drawing = (
    <>
      <ScrubberTrack bar={bar} width={width} marks={marks} />
      {width > 0 && <ScrubberThumb bar={bar} width={width} />}
    </>
  );
  return (
    <View onLayout={(event) => setWidth(event.nativeEvent.layout.width)}>
      {previewed !== null && width > 0 && (
        <ScrubPreview
          seconds={previewed}
          progress={bar.progress}
          trackWidth={width}
          gutter={gutter}
          chapters={chapters}
          trickplay={trickplay}
          server={server}
          itemId={itemId}
          mediaSourceId={mediaSourceId}
        />
      )}
      {isTV ? (
        <TvBand
          bar={bar}
          spoken={spoken}
          onFocusChange={onTvFocus}
          onPress={onTvSelect}
          preferredFocus={tvPreferredFocus}
          ref={tvRef}
        >
          {drawing}
        </TvBand>
      ) : (
        <>
          <TouchBand
            bar={bar}
            width={width}
            duration={duration}
            onPreview={setTouched}
            onScrubbing={onScrubbing}
            onSeek={onSeek}
          >
            {drawing}
          </TouchBand>
          <View
            accessible
            {...SPOKEN}
            aria-valuetext={spoken}
            accessibilityActions={[{ name: 'increment' }, { name: 'decrement' }]}
            onAccessibilityAction={({ nativeEvent }) =>
              onSeek(position + (nativeEvent.actionName === 'increment' ? STEP_S : -STEP_S))
            }
            style={styles.over}
          />
        </>
      )}
    </View>
  );
}

const SPOKEN = { accessibilityRole: 'adjustable', accessibilityLabel: 'Playback position' } as const;

type TouchBandProps = Pick<ScrubberProps, 'duration' | 'onScrubbing' | 'onSeek'> & {
  bar: SeekBar;
  width: number;
  /** The second under the finger, null when it lets go. */
  onPreview: (seconds: number | null) => void;
  children: ReactNode;
};

function TouchBand({ bar, width, duration, onPreview, onScrubbing, onSeek, children }: TouchBandProps) {
  const { progress, active, held } = bar;
  const drop = (share: number) => {
    onPreview(null);
    onScrubbing(false);
    onSeek(share * duration);
  };
  useAnimatedReaction(
    () => (held.get() ? Math.round(progress.get() * duration) : null),
    (second, before) => {
      if (second !== null && second !== before) scheduleOnRN(onPreview, second);
    },
  );
  const moveTo = (x: number) => {
    'worklet';
    progress.set(clamp(x / Math.max(1, width), 0, 1));
  };
  const pan = Gesture.Pan()
    .minDistance(0)
    .hitSlop(REACH)
    .onBegin(({ x }) => {
      held.set(true);
      active.set(withSpring(1, SPRING));
      scheduleOnRN(onScrubbing, true);
      moveTo(x);
    })
    .onUpdate(({ x }) => moveTo(x))
    .onFinalize(() => {
      if (!held.get()) return;
      held.set(false);
      active.set(withSpring(0, SPRING));
      scheduleOnRN(drop, progress.get());
    });
  return (
    <GestureDetector gesture={pan}>
      <View style={styles.band}>{children}</View>
    </GestureDetector>
  );
}

type TvBandProps = {
  bar: SeekBar;
  spoken: string;
  onFocusChange?: (focused: boolean) => void;
  onPress?: () => void;
  preferredFocus?: boolean;
  ref?: Ref<View>;
  children: ReactNode;
};

/** Left and right stay with the bar: the screen moves the thumb by them. */
function TvBand({ bar, spoken, onFocusChange, onPress, preferredFocus, ref, children }: TvBandProps) {
  const focus = (focused: boolean) => {
    bar.active.set(withSpring(focused ? 1 : 0, SPRING));
    onFocusChange?.(focused);
  };
  return (
    <TvFocusGuide trapHorizontal>
      <Touchable
        {...SPOKEN}
        aria-valuetext={spoken}
        ring={false}
        ref={ref}
        hasTVPreferredFocus={preferredFocus}
        onFocus={() => focus(true)}
        onBlur={() => focus(false)}
        onPress={onPress}
        style={styles.band}
      >
        {children}
      </Touchable>
    </TvFocusGuide>
  );
}

export type PlayerScrubberProps = Omit<ScrubberProps, 'position' | 'duration' | 'buffered'>;

/** The seek bar of what plays. */
export function PlayerScrubber(props: PlayerScrubberProps) {
  const position = useShownPosition();
  const duration = usePlayerStore((state) => state.duration);
  const buffered = usePlayerStore((state) => state.buffered);
  return <Scrubber {...props} position={position} duration={duration} buffered={buffered} />;
}

const styles = StyleSheet.create({
  over: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  band: {
    height: isTvModern ? u(playerTvModern.hitHeight) : player.scrubberHitHeight,
    justifyContent: 'center',
  },
});
