import { useLayoutEffect } from 'react';
import type { LayoutChangeEvent } from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { useShallow } from 'zustand/react/shallow';
import { haptic } from '@/platform/haptics';
import { groupAutoplays, inGroupPlay } from '@/playback/groupGates';
import { nextUpModeOf, nextUpPhase, nextUpStartsAt } from '@/playback/nextUp';
import {
  buttonShows,
  JELLYFIN_SKIP_SCOPE,
  type SkipContext,
  type SkipPrompt,
  skipPromptAt,
  skipPromptFor,
} from '@/playback/skipRules';
import { type NowPlaying, type PlayerState, playerState, usePlayerStore } from '@/playback/store';
import { usePlaybackSettings } from '@/settings/playback';
import { type SkipModes, useSkipSettings } from '@/settings/skip';
import { isTV } from '@/theme/flags';
import { spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { focusView } from '@/tvfocus/engine';
import { useToastStore } from '@/ui/toast';
import { videoSession } from '@/video/session';
import { usePlayerInsets } from './metrics';
import { NextUpCard } from './nextUpCard';
import {
  cancelNext,
  notePromptFocus,
  type PlayerScreenState,
  screenState,
  usePlayerScreen,
} from './screenState';
import { useRaised } from './screenTimers';
import { SkipPill } from './skipPill';
import { playerTvModern, pt } from './tokens';

export type Prompt = { type: 'next'; now: NowPlaying } | { type: 'skip'; skip: SkipPrompt };

function offersNext(
  { now, position, duration }: PlayerState,
  dismissed: PlayerScreenState['nextDismissed'],
): boolean {
  const phase = nextUpPhase({
    position,
    startsAt: nextUpStartsAt(now?.segments ?? [], duration, nextUpModeOf(now)),
    hasNext: !!now?.next,
    dismissedAt: dismissed && dismissed.itemId === now?.item.Id ? dismissed.at : null,
  });
  return phase === 'counting';
}

function segmentToSkip({ now, position, duration, autoSkip }: PlayerState, choices: SkipModes) {
  if (!now?.segments.length) return null;
  const { external, next, segments } = now;
  const { scope = JELLYFIN_SKIP_SCOPE, defaults } = external?.skip ?? {};
  const context: SkipContext = { choices, scope, defaults };
  const skipsItself = !inGroupPlay() && !external?.live;
  const nextAtCredits = !!next && nextUpModeOf(now) === 'credits';
  const shows = (segment: (typeof segments)[number]) => buttonShows(segment, context, autoSkip, skipsItself);
  return skipPromptAt(segments, position, duration, nextAtCredits, shows)?.segment ?? null;
}

/** What the player offers at this moment of the title. It changes rarely: nothing else may redraw the screen. */
export function usePrompt(): Prompt | null {
  const dismissed = usePlayerScreen((state) => state.nextDismissed);
  const choices = useSkipSettings((state) => state.modes);
  const { now, isOver, segment, duration } = usePlayerStore(
    useShallow((state) => ({
      now: state.now,
      duration: state.duration,
      isOver: offersNext(state, dismissed),
      segment: segmentToSkip(state, choices),
    })),
  );
  if (now?.next && isOver) return { type: 'next', now };
  return segment ? { type: 'skip', skip: skipPromptFor(segment, duration) } : null;
}

/** What goes away takes the remote's focus with it: the play button, or the channel's card, is there to have it. */
function useKeptFocus(promptShown: boolean): void {
  const toastOffers = useToastStore(({ current }) => !!current?.action);
  const failed = usePlayerStore(({ status }) => status === 'error');
  // Before the platform finds another control for it.
  useLayoutEffect(() => {
    if (!promptShown) notePromptFocus(false);
    const { controlsVisible, focusedButtons, barFocused, cardFocusedAt, card, playButton } = screenState();
    const isFocused = focusedButtons > 0 || barFocused || cardFocusedAt !== null;
    if (isTV && !toastOffers && !failed && controlsVisible && !isFocused) focusView(card ?? playButton);
  }, [promptShown, toastOffers, failed]);
}

type PromptAreaProps = {
  prompt: Prompt | null;
  takesFocus: boolean;
  turn: SharedValue<number>;
  onLayout: (event: LayoutChangeEvent) => void;
};

/** The place at the lower right where the player offers to skip a part or to go on to the next title. */
export function PromptArea({ prompt, takesFocus, turn, onLayout }: PromptAreaProps) {
  const { side, bottom } = usePlayerInsets();
  const raised = useRaised();
  const scrubbing = usePlayerScreen((state) => state.scrubbing);
  const fade = useAnimatedStyle(() => ({ opacity: scrubbing ? 0 : turn.get() }));
  useKeptFocus(prompt !== null);
  const above = isTvModern
    ? u(raised ? playerTvModern.controlsHeight : playerTvModern.promptRest)
    : raised
      ? pt(96)
      : spacing.lg;
  return (
    <Animated.View
      onLayout={onLayout}
      pointerEvents="box-none"
      style={[
        { position: 'absolute', left: spacing.lg, right: side, bottom: bottom + above },
        { alignItems: 'flex-end' },
        fade,
      ]}
    >
      {prompt?.type === 'next' && <NextUp now={prompt.now} takesFocus={takesFocus} />}
      {prompt?.type === 'skip' && (
        <SkipPill
          key={prompt.skip.segment.start}
          label={prompt.skip.label}
          preferredFocus={takesFocus}
          onFocusChange={notePromptFocus}
          onPress={() => {
            haptic('light');
            videoSession().seekTo(prompt.skip.target);
          }}
        />
      )}
    </Animated.View>
  );
}

function NextUp({ now, takesFocus }: { now: NowPlaying; takesFocus: boolean }) {
  const autoplayNext = usePlaybackSettings((state) => state.autoplayNext);
  const paused = usePlayerStore((state) => !state.playing);
  const duration = usePlayerStore((state) => state.duration);
  if (!now.next) return null;
  return (
    <NextUpCard
      next={now.next}
      // In a group only one member brings the next title.
      autoplay={autoplayNext && groupAutoplays()}
      paused={paused}
      endsAt={nextUpModeOf(now) === 'end' ? duration : undefined}
      preferredFocus={takesFocus}
      onFocusChange={(focused) => notePromptFocus(focused, true)}
      onPlay={() => {
        // A second press may come before the card is gone.
        if (playerState().now === now) void videoSession().playNext();
      }}
      onCancel={cancelNext}
    />
  );
}
