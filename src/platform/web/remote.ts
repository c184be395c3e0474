import type { TvEvent } from '../tv';
import { isEditable } from './editable';
import { moveFocus } from './focus';
import type { Direction } from './geometry';

const KEYS: Record<string, string> = {
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
  Enter: 'select',
  ' ': 'select',
  ContextMenu: 'menu',
  m: 'menu',
  PageUp: 'channelUp',
  PageDown: 'channelDown',
  MediaPlayPause: 'playPause',
  MediaPlay: 'play',
  MediaPause: 'pause',
  MediaStop: 'stop',
  MediaRewind: 'rewind',
  MediaFastForward: 'fastForward',
  MediaTrackNext: 'next',
  MediaTrackPrevious: 'previous',
};
const HAS_LONG_PRESS = /^(up|down|left|right|select|rewind|fastForward)$/;
const LONG_PRESS_MS = 500;

const listeners = new Set<(event: TvEvent) => void>();

export function onTvEvent(listener: (event: TvEvent) => void): () => void {
  const own = (event: TvEvent) => listener(event);
  listeners.add(own);
  return () => void listeners.delete(own);
}

function tell(eventType: string, eventKeyAction: 0 | 1) {
  for (const listener of [...listeners]) listener({ eventType, eventKeyAction });
}

let held: { key: string; long: boolean; timer: ReturnType<typeof setTimeout> } | undefined;

function letGo() {
  if (!held) return;
  clearTimeout(held.timer);
  const { key, long } = held;
  held = undefined;
  tell(long ? longName(key) : key, 1);
}

const longName = (key: string) => `long${key.charAt(0).toUpperCase()}${key.slice(1)}`;

function press(key: string) {
  letGo();
  const timer = setTimeout(() => {
    if (!held || !HAS_LONG_PRESS.test(key)) return;
    held.long = true;
    tell(longName(key), 0);
  }, LONG_PRESS_MS);
  held = { key, long: false, timer };
}

/** Does the text caret use this key? At the ends of the text it goes on to the next control. */
function movesCaret(event: KeyboardEvent): boolean {
  const field = event.target;
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) || !isEditable(field))
    return false;
  const back = event.key === 'ArrowLeft' || event.key === 'ArrowUp';
  if (field instanceof HTMLInputElement && /Up|Down/.test(event.key)) return false;
  if (field.selectionStart === null) return field.value !== '';
  return back ? field.selectionEnd !== 0 : field.selectionStart !== field.value.length;
}

/** The control under a held select key. As on a TV, a press counts when the key is let go. */
let pressed: HTMLElement | null = null;

/** Buttons and links are pressed by the browser's click; other controls hear the keys themselves. */
const isClicked = (control: HTMLElement) => control.matches('a,button,input');

function keyDown(event: KeyboardEvent) {
  const key = KEYS[event.key];
  const typing = isEditable(event.target);
  if (!key || (typing && event.key.length === 1)) return;
  // As on a device, a dialog of the system keeps its keys to itself.
  if (!event.repeat && !document.querySelector('dialog[open]')) press(key);
  if (event.key.startsWith('Arrow')) {
    if (movesCaret(event)) return;
    event.preventDefault();
    moveFocus(event.key.slice('Arrow'.length) as Direction);
    return;
  }
  if (typing) return;
  event.preventDefault();
  if (key !== 'select') return;
  // A long press may have brought another control under the finger: it isn't meant.
  if (event.repeat) event.stopImmediatePropagation();
  else pressed = event.target as HTMLElement;
}

function keyUp(event: KeyboardEvent) {
  const key = KEYS[event.key];
  if (key && key === held?.key) letGo();
  if (key === 'select' && !isEditable(event.target)) event.preventDefault();
}

function click(event: KeyboardEvent) {
  if (KEYS[event.key] !== 'select') return;
  if (pressed && pressed === document.activeElement && isClicked(pressed)) pressed.click();
  pressed = null;
}

export function startRemote(): void {
  // On the way down: text fields and pressables keep their keys to themselves.
  addEventListener('keydown', keyDown, true);
  addEventListener('keyup', keyUp, true);
  // On the way up: the control has been let go by then.
  addEventListener('keyup', click);
  addEventListener('blur', (event) => event.target === window && letGo());
}
