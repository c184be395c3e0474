import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { initialPlayerState, playerState, setPlayerState } from '@/playback/store';
import type { TvKeyName } from '@/tvfocus/keys';
import { hearRemote, pressKey } from './remoteKeys';
import { endScrub } from './remoteSeek';
import {
  forgetScreen,
  hideControls,
  noteBarFocus,
  noteButtonFocus,
  notePromptFocus,
  screenState,
} from './screenState';

const session = vi.hoisted(() => ({ seeks: [] as number[] }));
vi.mock('@/video/session', () => ({
  videoSession: () => ({
    skip: (seconds: number) => session.seeks.push(playerState().position + seconds),
    seekTo: (seconds: number) => session.seeks.push(seconds),
  }),
}));
vi.mock('./leaving', () => ({ closePlayer: () => {} }));

const press = (key: TvKeyName, thenMs = 200) => {
  pressKey(key);
  vi.advanceTimersByTime(thenMs);
};

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  session.seeks = [];
  setPlayerState({ ...initialPlayerState, status: 'ready', playing: true, position: 100, duration: 1000 });
  forgetScreen();
});
afterEach(() => {
  endScrub();
  vi.useRealTimers();
});

test.each<[string, () => void, TvKeyName[], number[]]>([
  ['two presses behind the picture', hideControls, ['left', 'left'], [90]],
  ['a further one', hideControls, ['right', 'right', 'right'], [110, 110]],
  ['the rewind key', hideControls, ['rewind'], [90]],
  ['presses on "Skip Intro"', () => [hideControls(), notePromptFocus(true)], ['right', 'right'], [110]],
  ['presses on "Up next"', () => [hideControls(), notePromptFocus(true, true)], ['right', 'right'], []],
  ['a double press on a button', () => noteButtonFocus('center')(true), ['right', 'right'], [110]],
  ['a double press from option to option', () => noteButtonFocus('top')(true), ['right', 'right'], []],
  ['one press on a button', () => noteButtonFocus('center')(true), ['right'], []],
  ['presses on the seek bar, once they rest', () => noteBarFocus(true), ['right', 'right', 'right'], [130]],
  ['presses taken back', () => noteBarFocus(true), ['right', 'back'], []],
])('%s', (_, prepare, keys, seeks) => {
  prepare();
  const { controlsVisible } = screenState();
  for (const key of keys) press(key);
  expect(screenState().controlsVisible).toBe(controlsVisible);
  vi.advanceTimersByTime(1000);
  expect(session.seeks).toEqual(seeks);
});

test('a held key runs through the film ever faster and seeks when it is let go', () => {
  hideControls();
  hearRemote({ eventType: 'longFastForward', eventKeyAction: 0 });
  vi.advanceTimersByTime(3000);
  expect(screenState()).toMatchObject({
    tvTarget: 200,
    holdFeedback: { dir: 1, speed: 120 },
    focusBarOnWake: true,
  });
  hearRemote({ eventType: 'longFastForward', eventKeyAction: 1 });
  expect(session.seeks).toEqual([200]);
  expect(screenState()).toMatchObject({ tvTarget: null, holdFeedback: null, scrubbing: false });
});
