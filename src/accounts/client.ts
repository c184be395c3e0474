import axios, { type AxiosInstance, type AxiosRequestConfig, isAxiosError } from 'axios';
import { isUnder } from './addresses';
import { offlineError } from './errors';
import { buildAuthHeader, clientIdentity } from './identity';
import { isForeign } from './wrongServer';

const TIMEOUT_MS = 20_000;

type Value = string | number | boolean | null | undefined;
/** Members without a value are left out; a list is sent as one parameter for each entry. */
export type Query = Record<string, Value | readonly Value[]>;
/** `signal`, `timeout`, `responseType` … of one request. */
export type RequestOptions = Omit<AxiosRequestConfig, 'baseURL' | 'url' | 'method' | 'params' | 'data'>;

export type RejectedToken = { token: string; baseUrl: string };

/** A server as one account sees it (or nobody, before the sign-in). Paths begin with "/". */
export class ApiClient {
  constructor(
    readonly http: AxiosInstance,
    readonly token: string | null,
  ) {}

  get baseUrl(): string {
    return this.http.defaults.baseURL ?? '';
  }

  async get<T>(path: string, params?: Query, options?: RequestOptions): Promise<T> {
    return (await this.http.get<T>(path, { ...options, params })).data;
  }

  async post<T = unknown>(
    path: string,
    body?: unknown,
    params?: Query,
    options?: RequestOptions,
  ): Promise<T> {
    return (await this.http.post<T>(path, body, { ...options, params })).data;
  }

  async delete<T = unknown>(path: string, params?: Query, options?: RequestOptions): Promise<T> {
    return (await this.http.delete<T>(path, { ...options, params })).data;
  }
}

const clients = new Map<string, ApiClient>();
let onUnauthorized: ((rejected: RejectedToken) => void) | null = null;
let onNetworkError: (() => void) | null = null;

export const setUnauthorizedHandler = (handler: typeof onUnauthorized): void => {
  onUnauthorized = handler;
};

export const setNetworkErrorHandler = (handler: typeof onNetworkError): void => {
  onNetworkError = handler;
};

const clientKey = (baseUrl: string, token: string | null) => (token ? `t|${token}` : `u|${baseUrl}`);

/** One client for each token: it moves along when its account's address changes. */
export function getApi(baseUrl: string, token: string | null): ApiClient {
  const key = clientKey(baseUrl, token);
  const known = clients.get(key);
  if (known) {
    known.http.defaults.baseURL = baseUrl;
    return known;
  }
  const client = new ApiClient(createHttp(baseUrl, token), token || null);
  clients.set(key, client);
  return client;
}

export function dropApi(baseUrl: string, token: string | null): void {
  clients.delete(clientKey(baseUrl, token));
}

function createHttp(firstUrl: string, token: string | null): AxiosInstance {
  const http = axios.create({
    baseURL: firstUrl,
    timeout: TIMEOUT_MS,
    paramsSerializer: { indexes: null },
  });
  /** Where a request took the token to. */
  const signed = new WeakMap<object, string>();

  http.interceptors.request.use((config) => {
    const baseUrl = http.defaults.baseURL ?? '';
    const url = http.getUri({ baseURL: config.baseURL, url: config.url });
    if (!isUnder(url, baseUrl)) {
      config.headers.delete('Authorization');
      return config;
    }
    if (token && isForeign(baseUrl, token)) throw offlineError();
    config.headers.set('Authorization', buildAuthHeader(clientIdentity(), token));
    if (token) signed.set(config, baseUrl);
    return config;
  });

  http.interceptors.response.use(undefined, (failure: unknown) => {
    if (token && isAxiosError(failure)) {
      const baseUrl = failure.config && signed.get(failure.config);
      if (failure.response?.status === 401 && baseUrl !== undefined) onUnauthorized?.({ token, baseUrl });
      if (!failure.response && ['ERR_NETWORK', 'ECONNABORTED', 'ETIMEDOUT'].includes(failure.code ?? ''))
        onNetworkError?.();
    }
    return Promise.reject(failure);
  });
  return http;
}

/** An id as one segment of a path. Nothing, "." and ".." would name another path; "-" names no item. */
export const pathId = (id: string): string => (/^\.{0,2}$/.test(id) ? '-' : encodeURIComponent(id));
