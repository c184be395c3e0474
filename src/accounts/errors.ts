export type ErrorKind =
  'timeout' | 'auth' | 'forbidden' | 'notFound' | 'server' | 'offline' | 'unreadable' | 'unknown';

export type ErrorInfo = { kind: ErrorKind; status?: number; title: string; message: string };

/** Looks like the HTTP client's own failure without a network. */
export const offlineError = (): Error => Object.assign(new Error('Network Error'), { code: 'ERR_NETWORK' });

const UNREADABLE = 'ERR_UNREADABLE';

/** For an answer with which nobody can begin anything: a web page in place of data, or half of an answer. */
export const unreadableError = (): Error =>
  Object.assign(new Error('The answer could not be read.'), { code: UNREADABLE });

const SHUT_OUT = 'ERR_SHUT_OUT';

/** For a refusal by a server that refuses this account everything, as it does outside of allowed hours. */
export const shutOutError = (refusal: Error): Error => Object.assign(refusal, { code: SHUT_OUT });

function facts(failure: unknown) {
  const value = (typeof failure === 'object' && failure !== null ? failure : {}) as {
    response?: { status?: unknown } | null;
    status?: unknown;
    code?: unknown;
    message?: unknown;
  };
  const status = [value.response?.status, value.status].find((it) => typeof it === 'number');
  const code = typeof value.code === 'string' ? value.code : undefined;
  const text = [failure, value.message].find((it) => typeof it === 'string') ?? '';
  return { status, code, text };
}

/** A gateway's words for a server behind it that is gone, or takes too long. Those from 520 on are Cloudflare's own. */
export const isFromGateway = (status = 0): boolean =>
  (status >= 502 && status <= 504) || (status >= 520 && status <= 530);

/** The server answers 401 to a good token, too, for a library that its user may not see. */
const isRefusal = (failure: unknown): boolean => {
  const data = (failure as { response?: { data?: unknown } } | null)?.response?.data;
  return typeof data === 'string' && / is not permitted to |^Unauthorized access$/.test(data);
};

export function describeError(failure: unknown): ErrorInfo {
  const { status, code, text } = facts(failure);
  if (code === 'ECONNABORTED' || code === 'ETIMEDOUT' || /timeout/i.test(text))
    return {
      kind: 'timeout',
      title: 'The server is slow to answer',
      message: 'The request took too long. Check the connection and try again.',
    };
  if (code === UNREADABLE)
    return {
      kind: 'unreadable',
      title: 'The answer makes no sense',
      message: "Something else may have answered in the server's place, such as this network's sign-in page.",
    };
  if (status === 403 || (status === 401 && isRefusal(failure)))
    return {
      kind: 'forbidden',
      status,
      title: 'No access',
      message:
        code === SHUT_OUT
          ? 'The server does not let this account in at this time, or not from here.'
          : 'This account does not have access to this item.',
    };
  if (status === 401)
    return {
      kind: 'auth',
      status,
      title: 'Sign-in needed',
      message: 'The server did not accept the credentials. Sign in again.',
    };
  if (status === 404)
    return {
      kind: 'notFound',
      status,
      title: 'Not found',
      message: 'The server does not have this item any more.',
    };
  if (status !== undefined && status >= 500)
    return {
      kind: 'server',
      status,
      title: 'Server error',
      message: `The server had a problem (HTTP ${status}). Try again in a moment.`,
    };
  if (code === 'ERR_NETWORK' || /network/i.test(text) || (status === undefined && code !== undefined))
    return {
      kind: 'offline',
      title: 'Cannot reach the server',
      message: 'Check that this device is online and the server is running.',
    };
  if (status !== undefined)
    return {
      kind: 'unknown',
      status,
      title: 'Request failed',
      message: `The server answered with HTTP ${status}.`,
    };
  return { kind: 'unknown', title: 'Request failed', message: text || 'Try again in a moment.' };
}

/** One line for places that show no more. */
export function errorText(failure: unknown): string {
  const { kind, status, title } = describeError(failure);
  const { text } = facts(failure);
  return kind === 'unknown' && status === undefined && text.trim() ? text : title;
}
