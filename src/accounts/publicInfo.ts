import axios, { type AxiosRequestConfig } from 'axios';
import { normalizeServerUrl, sameUrl } from './addresses';
import { finalAddress } from './answers';

const INFO_PATH = '/System/Info/Public';

type PublicInfo = {
  /** The base URL at which this was found, after all redirects. */
  url: string;
  // biome-ignore lint/suspicious/noExplicitAny: whatever was answered; the caller checks its fields
  info: any;
};

/** What a server tells everybody. A plain request: whoever answers learns nothing of the account. */
export async function readPublicInfo(baseUrl: string, options: AxiosRequestConfig): Promise<PublicInfo> {
  const first = await ask(baseUrl, options);
  return first.pagesOf ? ask(first.pagesOf, options) : first;
}

async function ask(
  baseUrl: string,
  options: AxiosRequestConfig,
): Promise<PublicInfo & { pagesOf?: string | null }> {
  const answer = await axios.get(baseUrl + INFO_PATH, options);
  const info = answer.data;
  const reached = finalAddress(answer)?.replace(/[?#].*$/, '') ?? '';
  // A server with a base path sends whoever comes without it to its web pages.
  if (/\/web(\/|\/index\.html)?$/i.test(reached))
    return { url: baseUrl, info, pagesOf: normalizeServerUrl(reached) };
  const isInfo = reached.toLowerCase().endsWith(INFO_PATH.toLowerCase());
  return { url: (isInfo && normalizeServerUrl(reached.slice(0, -INFO_PATH.length))) || baseUrl, info };
}

export type ProbeAnswer = {
  id: string | null;
  /** The address to which the server sends whoever asks here. */
  movedTo?: string;
  name?: string;
  version?: string;
};

const isHttps = (url: string) => /^https:/i.test(url);
const isOneAddress = (a: string, b: string) => sameUrl(new URL(a).href, new URL(b).href);

const named = (key: string, value: unknown) => (typeof value === 'string' && value ? { [key]: value } : {});

export async function probeSystemInfo(baseUrl: string, timeoutMs: number): Promise<ProbeAnswer> {
  const { url, info } = await readPublicInfo(baseUrl, { timeout: timeoutMs });
  const id = typeof info?.Id === 'string' ? info.Id : null;
  const isMove = !isOneAddress(url, baseUrl) && (isHttps(url) || !isHttps(baseUrl));
  const facts = { ...named('name', info?.ServerName), ...named('version', info?.Version) };
  return isMove ? { id, movedTo: url, ...facts } : { id, ...facts };
}
