import type { View } from 'react-native';
import { create } from 'zustand';
import { playerState } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { videoSession } from '@/video/session';
import type { SeekFeedback } from './remoteRules';
import { TAP_IDLE, type TapSeekEvent, type TapSeekState, tapSeekTransition } from './tapZones';
import { ZAP_IDLE, type ZapState } from './zapping';

export type SheetName = 'tracks' | 'channels' | 'settings' | 'screen';
export type Fit = 'contain' | 'cover' | 'fill';
/** The rows of controls that the remote's focus goes through. */
export type FocusRow = 'top' | 'center' | 'bar';

/** What the full-screen player shows beside the picture. There is one such screen at a time. */
export type PlayerScreenState = {
  controlsVisible: boolean;
  /** Goes up with every wake, which begins the controls' time anew. */
  wakes: number;
  sheet: SheetName | null;
  fit: Fit;
  /** The thumb of the seek bar is being moved, by finger or remote. */
  scrubbing: boolean;
  /** The app's own volume is being moved. */
  adjusting: boolean;
  /** Where the remote has moved the thumb to, in seconds. */
  tvTarget: number | null;
  tapSeek: TapSeekState;
  zap: ZapState;
  seekFeedback: SeekFeedback | null;
  holdFeedback: { dir: -1 | 1; speed: number } | null;
  /** The title whose next-up card was cancelled, and where. */
  nextDismissed: { itemId: string | undefined; at: number } | null;

  // The remote's focus
  /** The seek bar takes the focus when the controls come up, in place of the play button. */
  focusBarOnWake: boolean;
  barFocused: boolean;
  promptFocused: boolean;
  /** It has buttons beside each other: left and right lead from one to the other. */
  promptHasSides: boolean;
  /** Since when the card of a live channel has it, in ms since 1970. */
  cardFocusedAt: number | null;
  /** How many buttons hold the focus: as it moves, the next one may tell before the last one does. */
  focusedButtons: number;
  row: FocusRow | null;
  rowBefore: FocusRow | null;
  /** The controls that the focus is sent to, while they are there. */
  playButton: View | null;
  bar: View | null;
  card: View | null;
};

const FRESH: PlayerScreenState = {
  controlsVisible: true,
  wakes: 0,
  sheet: null,
  fit: 'contain',
  scrubbing: false,
  adjusting: false,
  tvTarget: null,
  tapSeek: TAP_IDLE,
  zap: ZAP_IDLE,
  seekFeedback: null,
  holdFeedback: null,
  nextDismissed: null,
  focusBarOnWake: false,
  barFocused: false,
  promptFocused: false,
  promptHasSides: false,
  cardFocusedAt: null,
  focusedButtons: 0,
  row: null,
  rowBefore: null,
  playButton: null,
  bar: null,
  card: null,
};

export const usePlayerScreen = create<PlayerScreenState>()(() => FRESH);
export const screenState = usePlayerScreen.getState;
export const setScreenState = usePlayerScreen.setState;

/** The next player starts afresh. */
export const forgetScreen = (): void => setScreenState(FRESH, true);

// Controls

export const wakeControls = (): void =>
  setScreenState(({ wakes }) => ({ controlsVisible: true, wakes: wakes + 1 }));

export const hideControls = (): void =>
  setScreenState(({ promptFocused }) => ({
    controlsVisible: false,
    focusedButtons: Number(promptFocused),
    barFocused: false,
    cardFocusedAt: null,
    row: null,
    rowBefore: null,
  }));

function toggleControls(): void {
  if (screenState().controlsVisible) hideControls();
  else wakeControls();
}

export const openSheet = (sheet: SheetName): void => setScreenState({ sheet });
export const closeSheet = (): void => setScreenState({ sheet: null });
export const setFit = (fit: Fit): void => setScreenState({ fit });

export function setScrubbing(scrubbing: boolean): void {
  setScreenState({ scrubbing });
  if (scrubbing) wakeControls();
}

export const setAdjusting = (adjusting: boolean): void => setScreenState({ adjusting });

export function togglePlay(): void {
  videoSession().togglePlay();
  wakeControls();
}

export function skip(seconds: number): void {
  videoSession().skip(seconds);
  wakeControls();
}

export function seekTo(seconds: number): void {
  // Without a length any place on the bar would be the beginning, and the place to resume at would be lost.
  if (playerState().duration > 0) videoSession().seekTo(seconds);
  wakeControls();
}

/** Switches subtitles off, or the first suitable one on. */
export function toggleCaptions(): void {
  const plan = playerState().now?.plan;
  if (!plan) return;
  const first = plan.subtitles.find(({ isText }) => isText) ?? plan.subtitles[0];
  void videoSession().selectSubtitle(plan.subtitleIndex === null ? (first?.index ?? null) : null);
}

export function sendTapSeek(event: TapSeekEvent): void {
  const { state, effect } = tapSeekTransition(screenState().tapSeek, event);
  setScreenState({ tapSeek: state });
  if (effect?.type === 'seek') {
    hideControls();
    videoSession().skip(effect.seconds);
  } else if (effect) {
    if (isTV) wakeControls();
    else toggleControls();
  }
}

export function cancelNext(): void {
  const { now, position } = playerState();
  setScreenState({ nextDismissed: { itemId: now?.item.Id, at: position } });
  videoSession().dismissNext(position);
}

// Focus

export const holdPlayButton = (playButton: View | null): void => setScreenState({ playButton });
export const holdBar = (bar: View | null): void => setScreenState({ bar });
export const holdCard = (card: View | null): void => setScreenState({ card });

const noteFocus = (focused: boolean): void =>
  setScreenState(({ focusedButtons }) => ({
    focusedButtons: Math.max(0, focusedButtons + (focused ? 1 : -1)),
  }));

function enterRow(row: FocusRow): void {
  const { row: before } = screenState();
  if (before !== row) setScreenState({ row, rowBefore: before });
}

export const noteButtonFocus = (row: FocusRow) => (focused: boolean) => {
  noteFocus(focused);
  if (focused) enterRow(row);
};

export function noteBarFocus(barFocused: boolean): void {
  setScreenState({ barFocused });
  if (barFocused) enterRow('bar');
}

export const noteCardFocus = (focused: boolean): void =>
  setScreenState({ cardFocusedAt: focused ? Date.now() : null });

export function notePromptFocus(promptFocused: boolean, promptHasSides = false): void {
  const isNews = promptFocused !== screenState().promptFocused;
  setScreenState({ promptFocused, promptHasSides });
  if (isNews) noteFocus(promptFocused);
}
