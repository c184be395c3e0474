import { isLive, playerState } from '@/playback/store';
import { usePlaybackSettings } from '@/settings/playback';
import { focusView } from '@/tvfocus/engine';
import { createDoublePress, type TvKeyName, tvKeyFromEvent } from '@/tvfocus/keys';
import { videoSession } from '@/video/session';
import { closePlayer } from './leaving';
import { sendZap } from './live';
import {
  DOUBLE_PRESS_SEEK,
  type LiveArea,
  liveKeyAction,
  playerKeyAction,
  stackFeedback,
} from './remoteRules';
import { commitScrub, endHold, endScrub, scrubBy, sidesMoveThumb, startHold } from './remoteSeek';
import {
  hideControls,
  noteBarFocus,
  screenState,
  sendTapSeek,
  setScreenState,
  skip,
  togglePlay,
  wakeControls,
} from './screenState';
import { REMOTE_TIMING, type SeekSteps } from './tapZones';
import { zapTakesBack } from './zapping';

const doublePress = createDoublePress();
const DOUBLE_PRESS_STEPS: SeekSteps = { left: DOUBLE_PRESS_SEEK, right: DOUBLE_PRESS_SEEK };

const skipSteps = (): SeekSteps => {
  const { skipBackSeconds: left, skipForwardSeconds: right } = usePlaybackSettings.getState();
  return { left, right };
};

const inError = () => playerState().status === 'error';

/** Keys that seek without bringing the controls up. True when the key was one. */
function seeksBehindPicture(key: TvKeyName): boolean {
  const { controlsVisible, promptFocused, promptHasSides } = screenState();
  if (controlsVisible) return false;
  const live = isLive(playerState().now);
  const press = { now: Date.now(), timing: REMOTE_TIMING };
  if (key === 'left' || key === 'right') {
    // On the next-up card they go from one of its buttons to the other.
    const movesFocus = promptFocused && promptHasSides;
    if (!movesFocus) sendTapSeek({ type: 'tap', zone: key, live, step: DOUBLE_PRESS_STEPS, ...press });
    return true;
  }
  if (live || (key !== 'rewind' && key !== 'fastForward')) return false;
  sendTapSeek({ type: 'seek', side: key === 'rewind' ? 'left' : 'right', step: skipSteps(), ...press });
  return true;
}

/** A card that has only just got the focus leaves the key that brought it there alone. */
const CARD_SETTLES_MS = 250;

function liveArea(): LiveArea {
  const { controlsVisible, cardFocusedAt, focusedButtons } = screenState();
  if (!controlsVisible) return 'hidden';
  if (cardFocusedAt !== null) return Date.now() - cardFocusedAt > CARD_SETTLES_MS ? 'card' : 'buttons';
  return focusedButtons > 0 ? 'buttons' : 'video';
}

/** Keys that mean something else while a list of channels plays. True when the key was one. */
function changesChannel(key: TvKeyName): boolean {
  const { live } = playerState().now ?? {};
  if (!live) return false;
  const { controlsVisible, zap, cardFocusedAt, row, card, playButton } = screenState();
  if (key === 'back' && zapTakesBack(zap)) {
    sendZap({ type: 'back' });
    return true;
  }
  const area = liveArea();
  if (key === 'down' && area === 'buttons' && cardFocusedAt === null && row === 'center') {
    focusView(card);
    wakeControls();
    return true;
  }
  const action = liveKeyAction(key, area);
  if (!action) return false;
  if (action.type === 'zap') {
    const { index: current, channels } = live;
    sendZap({ type: 'step', delta: action.delta, current, count: channels.length, now: Date.now() });
    if (!controlsVisible) return true;
  } else if (action.type === 'toButtons') focusView(playButton);
  wakeControls();
  return true;
}

/** A short press of the remote. */
export function pressKey(key: TvKeyName): void {
  if (changesChannel(key) || seeksBehindPicture(key)) {
    doublePress.reset();
    return;
  }
  sendTapSeek({ type: 'end' });
  const { controlsVisible, barFocused, tvTarget, row, rowBefore, bar } = screenState();
  const dir = key === 'left' ? -1 : key === 'right' ? 1 : null;
  if (dir === null) doublePress.reset();
  // Along the row of options two quick presses lead two buttons on.
  const maySeek = !barFocused && row !== 'top' && tvTarget === null;
  const seeks = dir !== null && doublePress.press(key) && maySeek;
  const scrubs = controlsVisible && !inError() && !isLive(playerState().now) && sidesMoveThumb();
  if (dir !== null && !seeks && scrubs) {
    scrubBy(dir);
    return;
  }
  if (key === 'back' && tvTarget !== null) {
    endScrub();
    wakeControls();
    return;
  }
  if (!controlsVisible) setScreenState({ focusBarOnWake: key === 'down' });
  // Android may look for the next control below the buttons in the row above them.
  else if (key === 'down' && !barFocused && row === 'top' && rowBefore === 'center') focusView(bar);
  act(key, seeks);
}

function act(key: TvKeyName, seeks: boolean): void {
  const action = playerKeyAction(key, seeks);
  const { left, right } = skipSteps();
  switch (action.type) {
    case 'seek': {
      const side = action.seconds < 0 ? 'left' : 'right';
      setScreenState(({ seekFeedback }) => ({
        seekFeedback: stackFeedback(seekFeedback, side, action.seconds),
      }));
      skip(action.seconds);
      return;
    }
    case 'skip':
      skip(action.direction === 'back' ? -left : right);
      return;
    case 'togglePlay':
      togglePlay();
      return;
    case 'play':
    case 'pause':
      if (playerState().playing === (action.type === 'pause')) videoSession().togglePlay();
      wakeControls();
      return;
    case 'close':
      if (screenState().controlsVisible && !inError()) hideControls();
      else closePlayer();
      return;
    case 'wake':
      wakeControls();
  }
}

export function hearRemote(event: { eventType: string; eventKeyAction?: number | null }): void {
  const heard = tvKeyFromEvent(event);
  if (!heard) return;
  const { key, phase } = heard;
  // The button under a held key must be there when the key comes up.
  if (phase === 'holdStart' && screenState().controlsVisible) wakeControls();
  if (phase === 'press') pressKey(key);
  else if (phase === 'holdEnd') endHold();
  else if (!inError() && !isLive(playerState().now)) {
    doublePress.reset();
    startHold(key);
  }
}

/** Select on the seek bar. */
export function selectBar(): void {
  if (screenState().tvTarget === null) togglePlay();
  else commitScrub();
}

export function barFocusChanged(focused: boolean): void {
  noteBarFocus(focused);
  if (!focused && screenState().tvTarget !== null) commitScrub();
}
