import type { AlertButton, AlertOptions } from './alert';
import { systemScheme } from './colorScheme';
import { isTV } from './device';
import { alertStyle } from './web/alertStyle';

export type { AlertButton, AlertOptions };

const style = document.createElement('style');
style.textContent = alertStyle;
document.head.append(style);

function element<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, text?: string) {
  const made = document.createElement(tag);
  if (text) made.textContent = text;
  return made;
}

/** A modal <dialog>: the browser keeps the focus in it and gives it back afterwards. */
export function showAlert(
  title: string,
  message?: string,
  buttons?: AlertButton[],
  options?: AlertOptions,
): void {
  const dialog = element('dialog');
  dialog.className = 'alert';
  dialog.classList.toggle('dark', isTV || systemScheme() === 'dark');
  dialog.classList.toggle('tv', isTV);
  dialog.role = 'alertdialog';
  dialog.ariaLabel = title;

  const close = (then?: () => void) => {
    if (!dialog.open) return;
    dialog.close();
    dialog.remove();
    then?.();
  };
  const dismiss = () => {
    if (options?.cancelable) close(options.onDismiss);
  };

  // Android has room for three.
  const choices = buttons?.length ? buttons.slice(0, 3) : [{ text: 'OK' }];
  const main = choices.findLast((choice) => choice.style !== 'cancel' && choice.style !== 'destructive');
  const safe = main ?? choices.find((choice) => choice.style === 'cancel') ?? choices[0];
  const row = element('div');
  for (const choice of choices) {
    const button = element('button', choice.text ?? 'OK');
    button.className = choice === main ? 'main' : (choice.style ?? 'default');
    button.autofocus = choice === safe;
    button.onclick = () => close(choice.onPress);
    row.append(button);
  }
  if (title) dialog.append(element('h2', title));
  if (message) dialog.append(element('p', message));
  dialog.append(row);

  // "cancel" is the back key.
  dialog.oncancel = (event) => {
    event.preventDefault();
    dismiss();
  };
  dialog.onclick = (event) => {
    const { left, right, top, bottom } = dialog.getBoundingClientRect();
    const { clientX: x, clientY: y } = event;
    if (event.target === dialog && (x < left || x > right || y < top || y > bottom)) dismiss();
  };
  document.body.append(dialog);
  dialog.showModal();
}
