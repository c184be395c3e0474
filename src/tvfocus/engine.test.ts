import type { View } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

type Engine = typeof import('./engine');

let engine: Engine;
/** What was asked for the focus, in order. */
let asked: string[];
let textField: object | null;
const view = (name: string) => ({ name }) as unknown as View;

beforeEach(async () => {
  vi.resetModules();
  vi.useFakeTimers();
  asked = [];
  textField = null;
  vi.doMock('@/platform/device', () => ({ isTV: true }));
  vi.doMock('@/platform/textInput', () => ({ focusedTextInput: () => textField }));
  vi.doMock('@/platform/tv', () => ({
    requestTVFocus: (to: unknown) => {
      asked.push((to as { name: string }).name);
      return true;
    },
  }));
  engine = await import('./engine');
});
afterEach(() => {
  vi.useRealTimers();
  vi.doUnmock('@/platform/tv');
});

/** A screen of a tab stack, as the navigation sees it. */
function openScreen(name: string) {
  const page = engine.createPageHandle();
  page.guide.current = view(name);
  const listeners: Record<string, () => void> = {};
  const leave = engine.followScreen(page, {
    isFocused: () => true,
    addListener: (event, listener) => {
      listeners[event] = () => listener({});
      return () => {};
    },
  });
  const tell = (event: 'focus' | 'blur' | 'transitionEnd') => listeners[event]?.();
  return { page, leave, tell };
}

function focusControl(
  page: ReturnType<typeof openScreen>['page'] | null,
  name: string,
  control = view(name),
) {
  const moved = engine.noteControlFocus(page, true);
  if (!moved) engine.rememberContentFocus(control);
  return { control, moved };
}

test('a page that opens begins at its first-focus control, one that returns where it was left', () => {
  const home = openScreen('home');
  engine.notePreferredControl(home.page, view('play'), true);
  vi.advanceTimersByTime(60);
  expect(new Set(asked)).toEqual(new Set(['play']));
  focusControl(home.page, 'play');
  engine.noteRemoteKey('select');
  home.tell('blur');
  engine.noteControlFocus(home.page, false);
  asked = [];
  home.tell('focus');
  vi.advanceTimersByTime(0);
  expect(asked).toEqual(['home']);

  // A device may not have the page back yet at that time; and what it shows may have changed.
  home.tell('transitionEnd');
  focusControl(home.page, 'third film');
  engine.notePreferredControl(home.page, view('new first film'), true);
  vi.advanceTimersByTime(60);
  expect(new Set(asked)).toEqual(new Set(['home']));
});

test('a first-focus control that comes late takes the focus only before any key', () => {
  const home = openScreen('home');
  vi.advanceTimersByTime(60);
  focusControl(home.page, 'back');
  asked = [];
  engine.notePreferredControl(home.page, view('play'), true);
  vi.advanceTimersByTime(60);
  expect(asked).toEqual(['play']);
  engine.noteRemoteKey('down');
  engine.notePreferredControl(home.page, view('trailer'), true);
  vi.advanceTimersByTime(60);
  expect(asked).toEqual(['play']);
});

test('a text field that a key led into keeps the focus while its page still opens', () => {
  const search = openScreen('search');
  vi.advanceTimersByTime(60);
  focusControl(search.page, 'all');
  engine.noteControlFocus(search.page, false);
  textField = {};
  engine.noteRemoteKey('up');
  asked = [];
  search.tell('focus');
  search.tell('transitionEnd');
  vi.advanceTimersByTime(60);
  expect(asked).toEqual([]);
});

test('a key that is still held down has moved the focus on for good', () => {
  const home = openScreen('home');
  vi.advanceTimersByTime(60);
  const play = view('play');
  engine.notePreferredControl(home.page, play, true);
  focusControl(home.page, 'play', play);
  focusControl(home.page, 'shuffle');
  asked = [];
  vi.advanceTimersByTime(60);
  expect(asked).toEqual([]);
});

test.each([
  ['up', 1500, false],
  ['up', 1501, true],
  ['right', 60, true],
] as const)('in the side menu, %s pressed %i ms ago lets a page take the focus: %s', (key, ago, takes) => {
  engine.setMenuFocused(true);
  engine.noteRemoteKey(key);
  vi.advanceTimersByTime(ago);
  openScreen('home');
  vi.advanceTimersByTime(60);
  expect(asked).toEqual(takes ? ['home'] : []);
});

test.each([
  ['stays there once a key is told', 'left', []],
  ['comes back when none is told', null, ['home']],
] as const)('the focus that left a control for the menu %s', (_, key, expected) => {
  const home = openScreen('home');
  focusControl(home.page, 'play');
  vi.advanceTimersByTime(60);
  asked = [];
  engine.noteControlFocus(home.page, false);
  engine.setMenuFocused(true);
  engine.noteControlMounted(home.page);
  vi.advanceTimersByTime(100);
  expect(asked).toEqual([]);
  if (key) engine.noteRemoteKey(key);
  vi.advanceTimersByTime(1000);
  expect(asked).toEqual(expected);
});

test.each([
  ['down', ['film']],
  ['left', []],
] as const)(
  '%s pressed right after OK, before the page is there, lets the focus go to %j',
  (key, expected) => {
    engine.noteRemoteKey('select');
    engine.setMenuFocused(true);
    vi.advanceTimersByTime(50);
    engine.noteRemoteKey(key);
    openScreen('film');
    vi.advanceTimersByTime(60);
    expect([...new Set(asked)]).toEqual(expected);
  },
);

test('the focus that fell into the menu as its control went comes back with the next controls', () => {
  const home = openScreen('home');
  const { control } = focusControl(home.page, 'refresh');
  engine.noteRemoteKey('down');
  vi.advanceTimersByTime(60);
  asked = [];
  engine.setMenuFocused(true);
  engine.forgetContentFocus(control);
  engine.noteControlMounted(home.page);
  vi.advanceTimersByTime(60);
  expect(asked).toEqual(['home']);
});

test('controls that mount together claim the focus once, and only when nothing has it', () => {
  const home = openScreen('home');
  vi.advanceTimersByTime(60);
  asked = [];
  for (let i = 0; i < 20; i++) engine.noteControlMounted(home.page);
  vi.advanceTimersByTime(60);
  expect(asked).toEqual(['home']);

  const { control } = focusControl(home.page, 'retry');
  engine.noteControlMounted(home.page);
  vi.advanceTimersByTime(60);
  expect(asked).toEqual(['home']);

  // It goes away with the focus, and tells nobody that it lost it.
  engine.forgetContentFocus(control);
  engine.noteControlMounted(home.page);
  vi.advanceTimersByTime(60);
  expect(asked).toEqual(['home', 'home']);
});

test('focus that lands on a hidden page goes back to the one that shows', () => {
  const home = openScreen('home');
  const search = openScreen('search');
  vi.advanceTimersByTime(60);
  asked = [];
  expect(focusControl(home.page, 'poster').moved).toBe(true);
  expect(asked).toEqual(['search']);
  search.leave();
  engine.setContentGuide(view('content'));
  expect(engine.focusActivePage()).toBe(true);
  expect(asked).toEqual(['search', 'content']);
});

test('a page behind the player keeps the place of an item that goes, whatever comes there', async () => {
  const { FocusPlace } = await import('./place');
  const { page, tell } = openScreen('home');
  const heirs: unknown[] = [];
  Object.assign(page.guide.current ?? {}, { setDestinations: (to: unknown[]) => heirs.push(...to) });
  const place = new FocusPlace(page);
  const views = Object.fromEntries(['episode 3', 'film'].map((name) => [name, view(name)]));
  for (const [name, cell] of Object.entries(views)) place.add(name, cell);
  place.hold('episode 2', 0);
  tell('blur');
  place.follow(['film'], (name) => name);
  place.follow(['episode 3', 'film'], (name) => name);
  expect(heirs).toEqual([views.film, views['episode 3']]);
});
