import axios, { type AxiosInstance, type AxiosResponse, isAxiosError } from 'axios';
import { isUnder } from './addresses';
import { isFromElsewhere, isProxysNotFound, isReadable, isRedirected } from './answers';
import { hearTime } from './clock';
import { isFromGateway, offlineError, shutOutError, unreadableError } from './errors';
import { isSilent, requestHeader } from './gatekeeper';
import { authHeader, type Key } from './keys';

// What goes to a server and comes back, in one place for all requests of an account.

const TIMEOUT_MS = 20_000;
const NO_ANSWER = ['ERR_NETWORK', 'ECONNABORTED', 'ETIMEDOUT'];

export type TrafficEvents = {
  /** The token was refused at this address. */
  unauthorized(baseUrl: string): void;
  /** The server answered. */
  answered(): void;
  /** There was no answer, or not the server's. */
  lost(): void;
};

type Sent = { baseUrl: string; stop: AbortController; isLeft?: true };

const stopped = ({ signal }: AbortController) =>
  new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(offlineError())));

export type Traffic = {
  http: AxiosInstance;
  /** Further requests go there. Those under way at an address that fell silent end as if the network were lost. */
  moveTo(baseUrl: string): void;
};

/** Asked outside the API client, whose own answer to a refusal would be the next question. */
export const askWhoIAm = (baseUrl: string, key: Key): Promise<AxiosResponse> =>
  axios.get(`${baseUrl}/Users/Me`, {
    headers: { Authorization: authHeader(key) },
    timeout: 10_000,
    validateStatus: () => true,
  });

export function createTraffic(firstUrl: string, key: Key | null, events: TrafficEvents): Traffic {
  const http = axios.create({
    baseURL: firstUrl,
    timeout: TIMEOUT_MS,
    paramsSerializer: { indexes: null },
  });
  const underWay = new Map<object, Sent>();
  const take = (config: object | undefined): Sent | undefined => {
    const sent = config && underWay.get(config);
    if (config) underWay.delete(config);
    return sent;
  };

  http.interceptors.request.use(async (config) => {
    const baseUrl = http.defaults.baseURL ?? '';
    const url = http.getUri({ baseURL: config.baseURL, url: config.url });
    if (!isUnder(url, baseUrl)) {
      config.headers.delete('Authorization');
      return config;
    }
    const stop = new AbortController();
    underWay.set(config, { baseUrl, stop });
    config.signal?.addEventListener?.('abort', () => stop.abort());
    if (config.signal?.aborted) stop.abort();
    config.signal = stop.signal;
    try {
      const header = await Promise.race([requestHeader(baseUrl, key), stopped(stop)]);
      if (!header) {
        events.lost();
        throw offlineError();
      }
      config.headers.set('Authorization', header);
    } catch (failure) {
      underWay.delete(config);
      throw failure;
    }
    return config;
  });

  /** It says nothing of what was asked. */
  const isMisled = (answer: AxiosResponse, { baseUrl }: Sent) =>
    isProxysNotFound(answer) ||
    (answer.config.method === 'get' ? isFromElsewhere(answer, baseUrl) : isRedirected(answer));

  function lost(failure: Error): never {
    events.lost();
    throw failure;
  }

  http.interceptors.response.use(
    (answer: AxiosResponse) => {
      const sent = take(answer.config);
      if (!sent) return answer;
      if (answer.config.method !== 'get' && isRedirected(answer)) return lost(offlineError());
      if (!isReadable(answer)) return lost(unreadableError());
      events.answered();
      hearTime(answer.headers?.date, key?.serverId);
      return answer.status === 204 ? { ...answer, data: null } : answer;
    },
    async (failure: unknown) => {
      const sent = isAxiosError(failure) && take(failure.config);
      if (!sent) throw failure;
      if (sent.isLeft) throw offlineError();
      const { response, code = '' } = failure;
      if (response && isMisled(response, sent)) return lost(offlineError());
      if (response?.status === 401) events.unauthorized(sent.baseUrl);
      if (response?.status === 403 && key) {
        const self = await askWhoIAm(sent.baseUrl, key).catch(() => null);
        if (self?.status === 403) throw shutOutError(failure);
      }
      if (response ? isFromGateway(response.status) : NO_ANSWER.includes(code)) events.lost();
      throw failure;
    },
  );

  return {
    http,
    moveTo(baseUrl) {
      const before = http.defaults.baseURL;
      http.defaults.baseURL = baseUrl;
      if (before === undefined || before === baseUrl || !isSilent(before)) return;
      for (const sent of underWay.values()) {
        if (sent.baseUrl !== before) continue;
        sent.isLeft = true;
        sent.stop.abort();
      }
    },
  };
}
