import type { AxiosInstance, AxiosRequestConfig } from 'axios';
import { unreadableError } from './errors';
import { type Key, keyOf } from './keys';
import { createTraffic, type Traffic } from './traffic';

type Value = string | number | boolean | null | undefined;
/** Members without a value are left out; a list is sent as one parameter for each entry. */
export type Query = Record<string, Value | readonly Value[]>;
/** `signal`, `timeout`, `responseType` … of one request. */
export type RequestOptions = Omit<AxiosRequestConfig, 'baseURL' | 'url' | 'method' | 'params' | 'data'>;

export type RejectedKey = { key: Key; baseUrl: string };

/** A server as one account sees it (or nobody, before the sign-in). Paths begin with "/". */
export class ApiClient {
  constructor(
    readonly traffic: Traffic,
    readonly key: Key | null,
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

/** By key, and by address for those without one. */
const clients = new Map<Key | string, ApiClient>();
let onUnauthorized: ((rejected: RejectedKey) => void) | null = null;
let onNetworkError: ((key?: Key | null) => void) | null = null;
let onAnswer: ((key: Key) => void) | null = null;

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

/** One client for each key. It goes where `moveServer` leads it: whoever asks may still hold an earlier address. */
export function getApi(baseUrl: string, key: Key | null): ApiClient {
  const known = clients.get(key ?? baseUrl);
  if (known) return known;
  const client = new ApiClient(trafficOf(baseUrl, key), key);
  clients.set(key ?? baseUrl, client);
  return client;
}

/** For a token that the server there has just given out, and that no account is saved with. */
export const apiWithNew = (baseUrl: string, token: string): ApiClient => getApi(baseUrl, keyOf(token));

/** What becomes of an anonymous request concerns nobody but its caller. */
const trafficOf = (firstUrl: string, key: Key | null) =>
  createTraffic(firstUrl, key, {
    unauthorized: (baseUrl) => key && onUnauthorized?.({ key, baseUrl }),
    answered: () => key && onAnswer?.(key),
    lost: () => key && onNetworkError?.(key),
  });

/** The server answers there now, for all its accounts. */
export function moveServer(serverId: string, baseUrl: string): void {
  for (const { key, traffic } of clients.values()) if (key?.serverId === serverId) traffic.moveTo(baseUrl);
}

/** For a key that the server has ended. */
export const dropApi = ({ key }: ApiClient): boolean => key !== null && clients.delete(key);

/** An id as one segment of a path. Nothing, "." and ".." would name another path; "-" names no item. */
export const pathId = (id: string): string => (/^\.{0,2}$/.test(id) ? '-' : encodeURIComponent(id));
