import { router } from 'expo-router';
import { isEditable } from './web/editable';

// Escape is the back key, and so is Backspace where nothing is typed.
const handlers: (() => boolean)[] = [];

export function onBackPress(handler: () => boolean): () => void {
  const own = () => handler();
  handlers.push(own);
  return () => {
    const at = handlers.indexOf(own);
    if (at >= 0) handlers.splice(at, 1);
  };
}

const isBack = (event: KeyboardEvent) =>
  event.key === 'Escape' || (event.key === 'Backspace' && !isEditable(event.target));
const openModal = () => document.querySelector('[aria-modal="true"][role="dialog"]');

let used = false;
addEventListener(
  'keydown',
  (event) => {
    if (!isBack(event) || document.querySelector('dialog[open]')) return;
    event.preventDefault();
    if (event.repeat || openModal()) return;
    event.stopImmediatePropagation();
    used = true;
    if ([...handlers].reverse().some((handler) => handler())) return;
    if (router.canGoBack()) router.back();
  },
  true,
);
// A modal closes itself when Escape is let go: not by the press that already closed something else.
addEventListener(
  'keyup',
  (event) => {
    if (!isBack(event)) return;
    if (used) event.stopImmediatePropagation();
    else if (event.key === 'Backspace') document.dispatchEvent(new KeyboardEvent('keyup', { key: 'Escape' }));
    used = false;
  },
  true,
);
