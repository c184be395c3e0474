import { router } from 'expo-router';
import { isEditable } from './web/editable';

// Escape is the back key, and so is Backspace where nothing is typed.
type Handler = () => boolean;
const handlers: Handler[] = [];
const escapeHandlers: Handler[] = [];

function add(handler: Handler, to: Handler[]): () => void {
  const own = () => handler();
  to.push(own);
  return () => {
    const at = to.indexOf(own);
    if (at >= 0) to.splice(at, 1);
  };
}

export const onBackPress = (handler: Handler) => add(handler, handlers);
/** A screen that hears the keyboard gets its Escape before that counts as the back key. */
export const onEscape = (handler: Handler) => add(handler, escapeHandlers);

const isUsed = (by: Handler[]) => [...by].reverse().some((handler) => handler());

const isBack = (event: KeyboardEvent) =>
  event.key === 'Escape' || (event.key === 'Backspace' && !isEditable(event.target));

/** As on a device: a dialog on top gets the key, else the newest handler that wants it, else the navigation. */
function goBack(key: string) {
  const dialog = [...document.querySelectorAll('dialog[open]')].pop();
  if (dialog) dialog.dispatchEvent(new Event('cancel', { cancelable: true }));
  else if (key === 'Escape' && isUsed(escapeHandlers)) return;
  else if (!isUsed(handlers) && router.canGoBack()) router.back();
}

// react-native-web's modals close themselves when Escape is let go. They must not hear the release of a press that
// was used for something else.
const isLeftToModal = () =>
  !document.querySelector('dialog[open]') && document.querySelector('[aria-modal="true"]') !== null;
let used = false;

/** A modal that is only just opening hears no key yet, and has no role. */
const isOpening = () => isLeftToModal() && !document.querySelector('[aria-modal="true"][role="dialog"]');
function tellModal() {
  if (isOpening()) setTimeout(tellModal);
  else document.dispatchEvent(new KeyboardEvent('keyup', { key: 'Escape' }));
}

addEventListener(
  'keydown',
  (event) => {
    if (!isBack(event)) return;
    event.preventDefault();
    if (event.repeat || isLeftToModal()) return;
    event.stopImmediatePropagation();
    used = true;
    goBack(event.key);
  },
  true,
);
addEventListener(
  'keyup',
  (event) => {
    if (!isBack(event)) return;
    if (used) event.stopImmediatePropagation();
    else if (event.key === 'Backspace' || isOpening()) tellModal();
    used = false;
  },
  true,
);
