import axios, { AxiosError, type AxiosResponse, type InternalAxiosRequestConfig } from 'axios';
import { afterEach, expect, test, vi } from 'vitest';
import {
  type ApiClient,
  dropApi,
  getApi,
  moveServer,
  pathId,
  setNetworkErrorHandler,
  setUnauthorizedHandler,
} from './client';
import { describeError } from './errors';
import { doubtHomes, isAstray, noteProbe, streamUrl } from './gatekeeper';
import { keyOf } from './keys';
import type { ProbeResult } from './probing';

const HOME = 'http://192.168.1.10:8096';
const AWAY = 'https://den.example.org/media';

const unauthorized = vi.fn();
const networkError = vi.fn();
setUnauthorizedHandler(unauthorized);
setNetworkErrorHandler(networkError);

const sent: { url: string; auth: unknown }[] = [];
afterEach(() => {
  sent.length = 0;
  vi.clearAllMocks();
});

/** Answers in place of a server: a status, or the code of a failure without an answer. */
function answer(api: ApiClient, outcome: number | string = 200): ApiClient {
  api.http.defaults.adapter = async (config: InternalAxiosRequestConfig) => {
    sent.push({ url: api.http.getUri(config), auth: config.headers.get('Authorization') });
    if (typeof outcome === 'string') throw new AxiosError('failed', outcome, config);
    const response = { data: {}, status: outcome, config, headers: {}, statusText: '' } as AxiosResponse;
    if (outcome >= 400) throw new AxiosError('refused', undefined, config, null, response);
    return response;
  };
  return api;
}

test('a token keeps its client while the address changes, and shows itself there only', async () => {
  const key = keyOf('moving', 'mobile');
  noteProbe('mobile', { url: HOME, ok: true, ms: 5 });
  const api = answer(getApi(HOME, key));
  await api.get('/Items', { ids: ['a', 'b'], userId: null, recursive: true });
  moveServer('mobile', AWAY);
  // As somebody does who waited while the server was found elsewhere.
  expect(getApi(HOME, key)).toBe(api);
  await api.get('/Items');
  for (const url of [`${AWAY}?x=1`, `${HOME}/Items`, `${AWAY}2/Items`, 'https://other.example.org/']) {
    await api.http.get(url, { headers: { Authorization: 'left over' } });
  }
  expect(sent.map(({ url, auth }) => [url, /Token="moving"/.test(String(auth ?? ''))])).toEqual([
    [`${HOME}/Items?ids=a&ids=b&recursive=true`, true],
    [`${AWAY}/Items`, true],
    [`${AWAY}?x=1`, true],
    [`${HOME}/Items`, false],
    [`${AWAY}2/Items`, false],
    ['https://other.example.org/', false],
  ]);
  expect(sent.slice(3).map(({ auth }) => auth ?? null)).toEqual([null, null, null]);
  dropApi(api);
  expect(getApi(AWAY, key)).not.toBe(api);
});

test('a refusal names the token that was refused, and only one that was sent', async () => {
  const api = answer(getApi(HOME, keyOf('dead')), 401);
  await expect(api.get('/Items')).rejects.toMatchObject({ response: { status: 401 } });
  expect(unauthorized.mock.calls).toEqual([[{ key: keyOf('dead'), baseUrl: HOME }]]);
  await expect(api.http.get('https://subtitles.example.org/a.srt')).rejects.toThrow();
  await expect(answer(getApi(HOME, null), 401).post('/Users/AuthenticateByName', {})).rejects.toThrow();
  expect(sent[2]?.auth).toMatch(/^MediaBrowser Client="Quorvane", .*Version="[^"]*"$/);
  expect(unauthorized).toHaveBeenCalledTimes(1);
});

test.each([
  ['ERR_NETWORK', 1],
  ['ECONNABORTED', 1],
  ['ERR_CANCELED', 0],
])('%s reaches the network handler %i times', async (code, times) => {
  await expect(answer(getApi(HOME, keyOf('offline')), code).get('/Items')).rejects.toMatchObject({ code });
  expect(networkError).toHaveBeenCalledTimes(times);
});

test("no token goes to a stranger's server at a known address", async () => {
  const key = keyOf('mine', 'den');
  const api = answer(getApi(HOME, key));
  const guest = answer(getApi(HOME, keyOf('theirs')));
  noteProbe('den', { url: HOME, ok: false, reason: 'wrong-server' });
  noteProbe('den', { url: HOME, ok: false, reason: 'timeout' });
  const failure = await api.get('/Items').catch((it: unknown) => it);
  expect(describeError(failure).kind).toBe('offline');
  await guest.get('/Items');
  expect(sent).toHaveLength(1);
  noteProbe('den', { url: HOME, ok: true, ms: 5 });
  await api.get('/Items');
  expect(sent).toHaveLength(2);
});

test("below a path of a stranger's host, the own server is no stranger", async () => {
  const key = keyOf('tenant', 'loft');
  noteProbe('loft', { url: 'http://house.lan', ok: false, reason: 'wrong-server' });
  noteProbe('loft', { url: 'http://house.lan/loft', ok: true, ms: 5 });
  await answer(getApi('http://house.lan/loft', key)).get('/Items');
  expect(sent).toHaveLength(1);
});

test('at home, the first request of a run waits until the server has said who it is', async () => {
  const whoIs = vi.spyOn(axios, 'get');
  for (const [Id, token, requests, calls] of [
    ['stranger', 'first', 0, 1],
    ['attic', 'second', 1, 1],
  ] as const) {
    const baseUrl = `http://${token}.lan:8096`;
    const key = keyOf(token, 'attic');
    expect(streamUrl(`${baseUrl}/Images`, key)).toBe(`${baseUrl}/Images`);
    whoIs.mockResolvedValue({ data: { Id } });
    await Promise.allSettled([1, 2].map(() => answer(getApi(baseUrl, key)).get('/Items')));
    expect(sent.splice(0)).toHaveLength(2 * requests);
    expect(whoIs.mock.calls.splice(0)).toHaveLength(calls);
  }
  expect(networkError).toHaveBeenCalled();
});

test.each([
  ['the own server', { ok: true, ms: 5 }, false],
  ['nobody', { ok: false, reason: 'timeout' }, false],
  ["a hotel's login page", { ok: false, reason: 'not-jellyfin' }, true],
  ['another server', { ok: false, reason: 'wrong-server' }, true],
])('a device that woke up finds %s where a stream came from', (_, found, isAnothers) => {
  const url = 'http://nas.lan';
  const key = keyOf('woken', 'cellar');
  noteProbe('cellar', { url, ok: true, ms: 5 });
  doubtHomes();
  expect(isAstray(`${url}/Videos/1`, key)).toBe(true);
  noteProbe('cellar', { url, ...found } as ProbeResult);
  expect(isAstray(`${url}/Videos/1`, key)).toBe(isAnothers);
});

test('whoever waits for that goes on once any probe has heard it', async () => {
  const key = keyOf('waiting', 'porch');
  vi.spyOn(axios, 'get').mockReturnValue(new Promise(() => {}));
  void answer(getApi('http://porch.lan', key)).get('/Items');
  await vi.waitFor(() => expect(axios.get).toHaveBeenCalled());
  noteProbe('porch', { url: 'http://porch.lan', ok: true, ms: 5 });
  await vi.waitFor(() => expect(sent).toHaveLength(1));
});

test.each([
  ['a login page', { data: '<p>Welcome</p>', headers: { 'content-type': 'text/html' } }, 'unreadable'],
  ['half of an answer', { data: '{"Items":[{"Na' }, 'unreadable'],
  ['nothing', { data: '' }, 'unreadable'],
  [
    'a proxy that misses the server',
    { status: 404, data: '404 page not found\n', headers: { 'content-type': 'text/plain; charset=utf-8' } },
    'offline',
  ],
  ['an answer of another address', { request: { responseURL: `${AWAY}/Items` }, status: 401 }, 'offline'],
])('%s in place of the answer is a failure, and says nothing of the token', async (_, body, kind) => {
  const api = getApi(HOME, keyOf('misled'));
  api.http.defaults.adapter = async (config: InternalAxiosRequestConfig) => {
    const response = { status: 200, headers: {}, config, ...body } as AxiosResponse;
    if (response.status >= 400) throw new AxiosError('refused', undefined, config, null, response);
    return response;
  };
  expect(describeError(await api.get('/Items').catch((it: unknown) => it)).kind).toBe(kind);
  expect(networkError).toHaveBeenCalledTimes(1);
  expect(unauthorized).not.toHaveBeenCalled();
});

test('the same address in another spelling is no other address', async () => {
  const api = getApi('http://[fd12:0::1]:80', keyOf('spelled'));
  api.http.defaults.adapter = async (config: InternalAxiosRequestConfig) => {
    const response = { status: 401, headers: {}, config, request: { responseURL: 'http://[fd12::1]/Items' } };
    throw new AxiosError('refused', undefined, config, null, response as AxiosResponse);
  };
  await expect(api.get('/Items')).rejects.toMatchObject({ response: { status: 401 } });
  expect(unauthorized).toHaveBeenCalledTimes(1);
});

test('an id stays one segment of the path', () => {
  expect(['a1', '../Users?x#y', '..', '', 'é'].map(pathId)).toEqual([
    'a1',
    '..%2FUsers%3Fx%23y',
    '-',
    '-',
    '%C3%A9',
  ]);
});
