import { expect, test, vi } from 'vitest';
import { type BridgeHandlers, handleBridgeRequest, readBridgeMessage } from './bridge';

const BASE = 'https://site.example/films';
const done: unknown[][] = [];
const note =
  (name: string) =>
  (...given: unknown[]) => {
    done.push([name, ...given]);
  };
const app: BridgeHandlers = {
  baseUrl: BASE,
  hasNetwork: true,
  context: async () => ({ theme: 'dark' }),
  play: async (id) => note('play')(id),
  openItem: vi.fn().mockRejectedValue(new Error('The server is gone.')),
  refreshLibrary: note('refreshLibrary'),
  toast: note('toast'),
  close: note('close'),
  playRefusal: () => null,
  playMedia: note('playMedia'),
  openEntry: note('openEntry'),
  hasPage: (page, tab) => page === 'watch' && (tab === undefined || tab === 'talks'),
  openPage: note('openPage'),
  refreshPage: note('refreshPage'),
  openExternal: async () => false,
};

const ask = async (method: string, params: unknown = {}, more: Partial<BridgeHandlers> = {}) => {
  done.length = 0;
  const request = readBridgeMessage(JSON.stringify({ quorvane: 1, id: 'a', method, params }));
  const reply = request && (await handleBridgeRequest(request, { ...app, ...more }));
  expect(reply).toMatchObject({ quorvane: 1, id: 'a' });
  return reply && 'error' in reply ? reply.error : (reply?.result ?? null);
};

test.each([
  ['longer than allowed', `{"quorvane":1,"id":1,"method":"close","x":"${'x'.repeat(10_000)}"}`],
  ['of another protocol', { quorvane: '1', id: 1, method: 'close' }],
  ['without an id', { quorvane: 1, id: true, method: 'close' }],
  ['for a method that there is not', { quorvane: 1, id: 1, method: 'constructor' }],
  ['not an object', '[1]'],
  ['not JSON', '{'],
])('a message %s gets no answer', (_, message) => {
  expect(readBridgeMessage(message)).toBeNull();
});

test.each<[string, unknown, unknown, unknown[]?]>([
  ['getContext', {}, { theme: 'dark' }],
  ['play', { itemId: 'ab-12' }, true, ['play', 'ab-12']],
  ['play', { itemId: 'a_b' }, 'itemId is not valid'],
  ['play', { itemId: 'a'.repeat(65) }, 'itemId is not valid'],
  ['openItem', { itemId: 'a' }, 'The server is gone.'],
  ['refreshLibrary', [], true, ['refreshLibrary']],
  ['toast', ['x'], 'text is required'],
  ['toast', { text: 'x'.repeat(300) }, true, ['toast', 'x'.repeat(200)]],
  ['close', null, true, ['close']],
  [
    'playMedia',
    { mediaId: 'kelp', playback: 'streams/kelp', image: 'https://elsewhere.example/a.jpg' },
    true,
    ['playMedia', { mediaId: 'kelp', playback: `${BASE}/streams/kelp` }],
  ],
  ['playMedia', { playback: 'x' }, 'mediaId is required'],
  [
    'playMedia',
    { mediaId: 'kelp', playback: '//elsewhere.example/x' },
    "playback must be on the extension's origin",
  ],
  ['openEntry', { detail: 'videos/kelp' }, true, ['openEntry', { detail: `${BASE}/videos/kelp` }]],
  ['openEntry', { detail: 'javascript:alert(1)' }, "detail must be on the extension's origin"],
  ['openPage', { page: 'watch', tab: 'talks' }, true, ['openPage', 'watch', 'talks']],
  ['openPage', { page: 'watch', tab: 'films' }, 'tab is not a tab of this page'],
  ['openPage', { page: 'other' }, 'page is not a page of this extension'],
  ['refreshPage', {}, true, ['refreshPage']],
  ['openExternal', { url: ' https://video.example ' }, { opened: false }],
  ['openExternal', { url: 'x'.repeat(2001) }, 'url is required'],
  ['openExternal', { url: 'video.example' }, 'url is not valid'],
  ['openExternal', { url: 'http://video.example' }, 'url must use https'],
  ['openExternal', { url: 'intent://video.example' }, 'url must use https'],
  ['openExternal', { url: 'https://me:pw@video.example' }, 'url must not hold a user name or a password'],
])('a page asks %s %j', async (method, params, answer, did) => {
  expect(await ask(method, params)).toEqual(answer);
  expect(done).toEqual(did ? [did] : []);
});

test('what the user has not allowed is refused in words', async () => {
  const media = { mediaId: 'kelp', playback: 'x' };
  expect(await ask('playMedia', media, { playRefusal: () => 'Playback is off.' })).toBe('Playback is off.');
  const url = 'https://video.example';
  expect(await ask('openExternal', { url }, { hasNetwork: false })).toMatch(/no network permission/);
  expect(done).toEqual([]);
});
