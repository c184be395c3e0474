import { type ReactNode, type Ref, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import { clamp, useAnimatedReaction, withSpring } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import type { ImageServer } from '@/accounts/session';
import { type Chapter, chapterMarks, spokenTime } from '@/playback/chapters';
import { usePlayerStore } from '@/playback/store';
import type { TrickplayInfo } from '@/playback/trickplay';
import { isTV } from '@/theme/flags';
import { motion, spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvFocusGuide } from '@/tvfocus/page';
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

/** The seek bar of the players. */
export function Scrubber({ tvTarget = null, ...props }: ScrubberProps) {
  const { duration, chapters } = props;
  const [width, setWidth] = useState(0);
  const [touched, setTouched] = useState<number | null>(null);
  const marks = chapterMarks(chapters, duration);
  const bar = useSeekBar({ ...props, tvTarget, marks });
  const previewed = touched ?? tvTarget;
  const Band = isTV ? TvBand : TouchBand;
  return (
    <View onLayout={(event) => setWidth(event.nativeEvent.layout.width)}>
      {previewed !== null && width > 0 && (
        <ScrubPreview {...props} seconds={previewed} progress={bar.progress} trackWidth={width} />
      )}
      <Band {...props} bar={bar} width={width} onPreview={setTouched}>
        <ScrubberTrack bar={bar} width={width} marks={marks} />
        <ScrubberThumb bar={bar} width={width} />
      </Band>
    </View>
  );
}

type BandProps = Omit<ScrubberProps, 'tvTarget'> & {
  bar: SeekBar;
  width: number;
  onPreview: (seconds: number | null) => void;
  children: ReactNode;
};

const spoken = ({ position, duration }: BandProps) =>
  ({
    accessibilityRole: 'adjustable',
    accessibilityLabel: 'Playback position',
    'aria-valuetext': `${spokenTime(position)} of ${spokenTime(duration)}`,
  }) as const;

function TouchBand(props: BandProps) {
  const { bar, width, position, duration, onPreview, onScrubbing, onSeek, children } = props;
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
      <View
        accessible
        {...spoken(props)}
        accessibilityActions={[{ name: 'increment' }, { name: 'decrement' }]}
        onAccessibilityAction={({ nativeEvent }) =>
          onSeek(position + (nativeEvent.actionName === 'increment' ? STEP_S : -STEP_S))
        }
        style={styles.band}
      >
        {children}
      </View>
    </GestureDetector>
  );
}

/** Left and right stay with the bar: the screen moves the thumb by them. */
function TvBand(props: BandProps) {
  const { bar, onTvFocus, onTvSelect, tvRef, tvPreferredFocus, children } = props;
  const focus = (focused: boolean) => {
    bar.active.set(withSpring(focused ? 1 : 0, SPRING));
    onTvFocus?.(focused);
  };
  return (
    <TvFocusGuide trapHorizontal>
      <Touchable
        {...spoken(props)}
        ring={false}
        ref={tvRef}
        hasTVPreferredFocus={tvPreferredFocus}
        onFocus={() => focus(true)}
        onBlur={() => focus(false)}
        onPress={onTvSelect}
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
  const position = usePlayerStore((state) => state.position);
  const duration = usePlayerStore((state) => state.duration);
  const buffered = usePlayerStore((state) => state.buffered);
  return <Scrubber {...props} position={position} duration={duration} buffered={buffered} />;
}

const styles = StyleSheet.create({
  band: {
    height: isTvModern ? u(playerTvModern.hitHeight) : player.scrubberHitHeight,
    justifyContent: 'center',
  },
});
