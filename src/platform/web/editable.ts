const NO_TEXT = /^(button|checkbox|radio|range|submit|reset|file|color|image)$/;

/** Does this element take typed text? */
export function isEditable(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false;
  if (target instanceof HTMLInputElement) return !NO_TEXT.test(target.type);
  return target instanceof HTMLTextAreaElement || target.isContentEditable;
}
