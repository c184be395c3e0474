const MAX_USER_AGENT = 256;

export const isHttpUrl = (text: string): boolean => /^https?:\/\/[^\s/?#]/i.test(text.trim());

/** What stands before the query. */
export const pathOfUrl = (url: string): string => url.replace(/[?#].*/s, '');

/**
 * The name that the app goes by in a request; null for one that is too long, or that no header can carry: a line
 * break in it would begin a header of its own.
 */
export function userAgentOf(text: string | null | undefined): string | null {
  const name = text?.trim();
  return name && name.length <= MAX_USER_AGENT && !/[^\x20-\x7e]/.test(name) ? name : null;
}

/** With everything written out that an address may not hold as it is. Devices refuse what browsers let pass. */
export const strictUrl = (url: string): string =>
  encodeURI(url)
    .replace(/%5B/g, '[')
    .replace(/%5D/g, ']')
    .replace(/%25([\da-f]{2})/gi, '%$1');
