import { describeError, isFromGateway, unreadableError } from '@/accounts/errors';
import type { DownloadFailure } from '@/downloads/transition';
import { isNetworkError } from '@/net/reachability';

const NO_SPACE = 'Not enough free space';
/** Somebody else answered, such as a hotel that wants a room number first. */
export const NOT_THEIRS = describeError(unreadableError()).title;
const LOST = 'The connection was lost';

/** What shows of a failure. Never an address or a token. */
export const safeText = (message: string): string =>
  message && !/https?:|\/\/|token/i.test(message) ? message : 'The download failed';

/** `status`: the server's answer, or 0. */
export function transferFailure(message: string, status: number): DownloadFailure {
  const error = textOf(message, status);
  return { error, isLost: error === LOST || error === NOT_THEIRS || isFromGateway(status) };
}

function textOf(message: string, status: number): string {
  if (status === 404) return 'The server does not have this file any more';
  if (status === 401 || status === 403) return 'The server did not allow the download';
  // Android follows no redirect from http to https: the server may have moved there.
  if (status >= 300 && status < 400) return LOST;
  if (status >= 500) return `Server error (HTTP ${status})`;
  if (/offline|internet|network|connection/i.test(message)) return LOST;
  if (/space|disk|storage/i.test(message)) return NO_SPACE;
  return safeText(message);
}

/** Why there is no file, in a sentence for the user. */
export class Refusal extends Error {
  /** `isLost`: nobody answered, which says nothing of the download. */
  constructor(
    message: string,
    readonly isLost = false,
  ) {
    super(message);
  }
}

/** Of a download that didn't get as far as its file. */
export function beginFailure(failure: unknown): DownloadFailure {
  if (failure instanceof Refusal) return { error: safeText(failure.message), isLost: failure.isLost };
  if (failure instanceof Error && textOf(failure.message, 0) === NO_SPACE) return { error: NO_SPACE };
  const { title, status } = describeError(failure);
  return { error: title, isLost: isNetworkError(failure) || isFromGateway(status) };
}
