import type { AxiosInstance, AxiosRequestConfig } from 'axios';
import { unreadableError } from './errors';
import { createTraffic, type Traffic } from './traffic';
import { serverIdOf } from './wrongServer';

type Value = string | number | boolean | null | undefined;
/** Members without a value are left out; a list is sent as one parameter for each entry. */
export type Query = Record<string, Value | readonly Value[]>;
/** `signal`, `timeout`, `responseType` … of one request. */
export type RequestOptions = Omit<AxiosRequestConfig, 'baseURL' | 'url' | 'method' | 'params' | 'data'>;

export type RejectedToken = { token: string; baseUrl: string };

/** A server as one account sees it (or nobody, before the sign-in). Paths begin with "/". */
export class ApiClient {
  constructor(
    readonly traffic: Traffic,
    readonly token: string | null,
  ) {}

  get http(): AxiosInstance {
    return this.traffic.http;
  }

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

  /** For a change that the server makes without a word. Whoever says something in its place has made none. */
  async change(method: 'post' | 'delete', path: string, params?: Query, body?: unknown): Promise<void> {
    const { status, data } = await this.http.request({ method, url: path, params, data: body });
    if (status !== 204 && data !== '') throw unreadableError();
  }
}

const clients = new Map<string, ApiClient>();
let onUnauthorized: ((rejected: RejectedToken) => void) | null = null;
let onNetworkError: ((token?: string) => void) | null = null;
let onAnswer: ((token: string) => void) | null = null;

export const setUnauthorizedHandler = (handler: typeof onUnauthorized): void => {
  onUnauthorized = handler;
};

export const setNetworkErrorHandler = (handler: typeof onNetworkError): void => {
  onNetworkError = handler;
};

/** For whoever learns outside of these clients that nobody, or somebody else, answers in the server's place. */
export const reportLost = (): void => onNetworkError?.();

/** Told of each answer to a signed-in request: it proves that the server is there. */
export const setAnswerHandler = (handler: typeof onAnswer): void => {
  onAnswer = handler;
};

const clientKey = (baseUrl: string, token: string | null) => (token ? `t|${token}` : `u|${baseUrl}`);

/** One client for each token. It goes where `moveServer` leads it: whoever asks may still hold an earlier address. */
export function getApi(baseUrl: string, token: string | null): ApiClient {
  const key = clientKey(baseUrl, token);
  const known = clients.get(key);
  if (known) return known;
  const client = new ApiClient(trafficOf(baseUrl, token || null), token || null);
  clients.set(key, client);
  return client;
}

/** What becomes of an anonymous request concerns nobody but its caller. */
const trafficOf = (firstUrl: string, token: string | null) =>
  createTraffic(firstUrl, token, {
    unauthorized: (baseUrl) => token && onUnauthorized?.({ token, baseUrl }),
    answered: () => token && onAnswer?.(token),
    lost: () => token && onNetworkError?.(token),
  });

/** The server answers there now, for all its accounts. */
export function moveServer(serverId: string, baseUrl: string): void {
  for (const { token, traffic } of clients.values())
    if (token && serverIdOf(token) === serverId) traffic.moveTo(baseUrl);
}

export function dropApi(baseUrl: string, token: string | null): void {
  clients.delete(clientKey(baseUrl, token));
}

/** An id as one segment of a path. Nothing, "." and ".." would name another path; "-" names no item. */
export const pathId = (id: string): string => (/^\.{0,2}$/.test(id) ? '-' : encodeURIComponent(id));
