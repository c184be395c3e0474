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

/** As on a device: a dialog on top gets the key, else the newest handler that wants it, else the navigation. */
function goBack() {
  const dialog = [...document.querySelectorAll('dialog[open]')].pop();
  if (dialog) dialog.dispatchEvent(new Event('cancel', { cancelable: true }));
  else if (![...handlers].reverse().some((handler) => handler()) && router.canGoBack()) router.back();
}

// react-native-web's modals close themselves when Escape is let go. They must not hear the release of a press that
// was used for something else.
const isLeftToModal = () =>
  !document.querySelector('dialog[open]') && document.querySelector('[aria-modal="true"]') !== null;
let used = false;

addEventListener(
  'keydown',
  (event) => {
    if (!isBack(event)) return;
    event.preventDefault();
    if (event.repeat || isLeftToModal()) return;
    event.stopImmediatePropagation();
    used = true;
    goBack();
  },
  true,
);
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
