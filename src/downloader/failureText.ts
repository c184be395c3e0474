import { describeError } from '@/accounts/errors';

const NO_SPACE = 'Not enough free space';

/** What shows of a failure. Never an address or a token. */
export const safeText = (message: string): string =>
  message && !/https?:|\/\/|token/i.test(message) ? message : 'The download failed';

/** `status`: the server's answer, or 0. */
export function failureText(message: string, status: number): string {
  if (status === 404) return 'The server does not have this file any more';
  if (status === 401 || status === 403) return 'The server did not allow the download';
  if (status >= 500) return `Server error (HTTP ${status})`;
  if (/offline|internet|network|connection/i.test(message)) return 'The connection was lost';
  if (/space|disk|storage/i.test(message)) return NO_SPACE;
  return safeText(message);
}

/** Of a download that didn't get as far as its file. */
export function beginText(error: unknown): string {
  const text = error instanceof Error ? failureText(error.message, 0) : '';
  return text === NO_SPACE ? text : describeError(error).title;
}
