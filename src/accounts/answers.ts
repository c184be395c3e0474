import axios, { type AxiosResponse, type InternalAxiosRequestConfig } from 'axios';

// Whether an answer is the server's own: a proxy, a hotel's login page or another address may answer in its place.

type Answer = Pick<AxiosResponse, 'data' | 'status' | 'headers' | 'config' | 'request'>;

/** The address at which the answer was found, after all redirects. */
export function finalAddress({ request }: Pick<Answer, 'request'>): string | null {
  const address = request?.responseURL ?? request?.res?.responseUrl;
  return typeof address === 'string' && address ? address : null;
}

/** On its way to another origin a request loses the token: what comes from there says nothing of the account. */
export function isFromElsewhere(answer: Pick<Answer, 'request'>, baseUrl: string): boolean {
  const address = finalAddress(answer);
  return address !== null && new URL(address).origin !== new URL(baseUrl).origin;
}

const placeOf = (address: string) => {
  const { origin, pathname } = new URL(address);
  return origin + pathname;
};

/** A redirect turns a change into a mere question: nothing was changed, whatever the answer. */
export function isRedirected(answer: Pick<Answer, 'request' | 'config'>): boolean {
  const address = finalAddress(answer);
  return address !== null && placeOf(address) !== placeOf(axios.getUri(answer.config));
}

const wantsJson = ({ responseType = 'json' }: Pick<InternalAxiosRequestConfig, 'responseType'>) =>
  responseType === 'json';

/** Not a web page, and a whole JSON value where one was asked for. What can't be read stays a text. */
export function isReadable({ data, status, headers, config }: Answer): boolean {
  if (status === 204) return true;
  if (/\bhtml\b/i.test(String(headers?.['content-type'] ?? ''))) return false;
  if (!wantsJson(config) || typeof data !== 'string') return true;
  return data === '' && config.method?.toLowerCase() !== 'get';
}

const OWN_WORDS = 'Error processing request.';

/** While the server behind it restarts, a proxy may say that nothing is there, in words that the server doesn't use. */
export const isProxysNotFound = ({ data, status, headers }: Answer): boolean =>
  status === 404 &&
  /^text\/plain/i.test(String(headers?.['content-type'] ?? '')) &&
  typeof data === 'string' &&
  data !== OWN_WORDS;
