const MAX_USER_AGENT = 256;

export const isHttpUrl = (text: string): boolean => /^https?:\/\/[^\s/?#]/i.test(text.trim());

/**
 * The name that the app goes by in a request; null for one that is too long, or that no header can carry: a line
 * break in it would begin a header of its own.
 */
export function userAgentOf(text: string | null | undefined): string | null {
  const name = text?.trim();
  return name && name.length <= MAX_USER_AGENT && !/[^\x20-\x7e]/.test(name) ? name : null;
}
