import type { AlertButton, AlertOptions } from './alert';

export type { AlertButton, AlertOptions };

export function showAlert(
  title: string,
  message?: string,
  buttons?: AlertButton[],
  options?: AlertOptions,
): void {
  const dialog = document.createElement('dialog');
  const choices = buttons?.length ? buttons : [{ text: 'OK' }];
  dialog.append(title, message ?? '');
  for (const choice of choices) {
    const button = document.createElement('button');
    button.textContent = choice.text ?? 'OK';
    button.onclick = () => {
      dialog.remove();
      choice.onPress?.();
    };
    dialog.append(button);
  }
  dialog.oncancel = (event) => {
    event.preventDefault();
    if (!options?.cancelable) return;
    dialog.remove();
    options.onDismiss?.();
  };
  document.body.append(dialog);
  dialog.showModal();
}
