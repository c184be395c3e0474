import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { RequestTemplate } from './format/calls';
import { findLink, matchesHosts, matchesWhen } from './matching';
import { manifestCandidates, resolveOnOrigin, urlOnOrigin } from './origin';
import { buildRequest, type ExtensionError, parseOptions, send } from './requests';
import { render } from './templates';

const BASE = 'http://192.0.2.10:3000/ext/';

test.each([
  ['feed', 'http://192.0.2.10:3000/ext/feed'],
  ['art/a-1.b_c.jpg', 'http://192.0.2.10:3000/ext/art/a-1.b_c.jpg'],
  ['a/./b//c/..', 'http://192.0.2.10:3000/ext/a/b//'],
  ['/feed', 'http://192.0.2.10:3000/ext/feed'],
  ['', 'http://192.0.2.10:3000/ext/'],
  ['feed?page=2#top', 'http://192.0.2.10:3000/ext/feed?page=2#top'],
  ['../x', 'http://192.0.2.10:3000/x'],
  ['http://192.0.2.10:3000/other', 'http://192.0.2.10:3000/other'],
  ['https://192.0.2.10:3000/other', null],
  ['http://192.0.2.10/other', null],
  ['//192.0.2.11:3000/x', null],
  ['/\\192.0.2.11/x', 'http://192.0.2.10:3000/ext//192.0.2.11/x'],
  ['http://192.0.2.10:3000@192.0.2.11/', null],
  ['a:b', null],
  ['data:text/plain,x', null],
])('"%s" stays on the extension\'s origin or fails', (reference, url) => {
  const resolve = () => resolveOnOrigin(BASE, reference).href;
  if (url) expect(resolve()).toBe(url);
  // Plain paths take a shorter way there.
  expect(urlOnOrigin(BASE, reference)).toBe((reference && url) || undefined);
  if (!url)
    expect(resolve).toThrow(/^The extension asked for .*, which is not on http:\/\/192.0.2.10:3000\.$/);
});

const account = {
  serverUrl: 'http://jf.local',
  serverId: 's',
  userId: 'u',
  userName: 'Zoë',
  token: 'secret',
};
const NO_GRANTS = { itemPath: false, jellyfinToken: false, playback: false, downloads: false };
const scopes = {
  item: { id: 'a/b c', path: '/media/film.mkv' },
  settings: { fast: true, name: '{{item.id}}', constructor: 'own' },
  jellyfin: { userName: account.userName },
};
const caller = {
  baseUrl: BASE,
  permissions: ['network', 'jellyfinToken', 'itemPath'] as const,
  headers: { 'x-emby-token': 'mine', 'X-User': '{{jellyfin.userName}}', 'X-Empty': ' {{item.gone}} ' },
};
const build = (
  template: RequestTemplate,
  grants: Partial<typeof NO_GRANTS> = {},
  permissions: readonly string[] = caller.permissions,
) =>
  buildRequest(
    { ...caller, permissions: permissions as ('network' | 'itemPath')[] },
    template,
    scopes,
    { ...NO_GRANTS, ...grants },
    account,
  );

test('values are encoded for their place, and never read as templates', () => {
  const request = build({
    path: 'items/{{ item.id }}?q=old',
    query: { q: '{{item.id}} & {{settings.name}}', empty: '{{item.toString}}' },
    body: { fast: '{{settings.fast}}', told: 'fast: {{settings.fast}}', deep: [{ id: '{{item.id}}' }, null] },
  });
  expect(request.url).toBe(`${BASE}items/a%2Fb%20c?q=a%2Fb+c+%26+%7B%7Bitem.id%7D%7D&empty=`);
  expect(JSON.parse(request.body ?? '')).toEqual({
    fast: true,
    told: 'fast: true',
    deep: [{ id: 'a/b c' }, null],
  });
  expect(build({ method: 'GET', path: 'x', body: {} }).body).toBeUndefined();
  expect(render('{{settings.constructor}}|{{constructor.name}}|{item.id}|{{item}}', scopes)).toBe(
    'own||{item.id}|{{item}}',
  );
});

test('the token goes out with grant and permission only, and takes the place of what the manifest sends', () => {
  const headersOf = (...rest: Parameters<typeof build> extends [unknown, ...infer R] ? R : never) =>
    build({ method: 'GET', path: 'x' }, ...rest).headers;
  // What fits in no header is left out, and so is an empty one.
  const plain = { Accept: 'application/json', 'x-emby-token': 'mine' };
  expect(headersOf()).toEqual(plain);
  expect(headersOf({ jellyfinToken: true }, ['network'])).toEqual(plain);
  expect(headersOf({ jellyfinToken: true })).toEqual({
    Accept: 'application/json',
    Authorization: 'MediaBrowser Token="secret"',
    'X-Emby-Token': 'secret',
    'X-Jellyfin-Server-Url': 'http://jf.local',
    'X-Jellyfin-Server-Id': 's',
    'X-Jellyfin-User-Id': 'u',
  });
});

test('a file path goes out with its grant only', () => {
  const template: RequestTemplate = { method: 'GET', path: 'x', query: { path: '{{item.path}}' } };
  expect(build(template).url).toBe(`${BASE}x?path=`);
  expect(build(template, { itemPath: true }).url).toBe(`${BASE}x?path=%2Fmedia%2Ffilm.mkv`);
});

// Answers

const server = createServer((request, response) => {
  response.setHeader('Access-Control-Allow-Origin', '*');
  const say = (status: number, text: string) => response.writeHead(status).end(text);
  if (request.method === 'OPTIONS') return say(204, '');
  switch (request.url) {
    case '/told':
      return say(500, JSON.stringify({ error: 'x'.repeat(300) }));
    case '/page':
      return say(404, '<h1>Not here</h1>');
    case '/empty':
      return say(204, '');
    case '/text':
      return say(200, 'fine');
    case '/endless':
      return say(200, ' '.repeat(17 * 1024 * 1024));
    case '/stalled':
      return void response.writeHead(200).write('{"toast":');
    default:
      return say(200, '{"toast":"done"}');
  }
});
let url = '';
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

const ask = (path: string, limit?: number) => send({ url: url + path, method: 'GET', headers: {} }, limit);
const failureOf = (path: string, limit?: number) =>
  ask(path, limit).then(
    () => null,
    ({ message, status, unreachable }: ExtensionError) => ({ message, status, unreachable }),
  );

test('an answer is its JSON value, and a failure a sentence', async () => {
  expect(await ask('/')).toEqual({ toast: 'done' });
  expect(await ask('/empty')).toBeNull();
  expect(await ask('/text')).toBeNull();
  expect(await failureOf('/told')).toMatchObject({ message: 'x'.repeat(200), status: 500 });
  expect(await failureOf('/page')).toMatchObject({
    message: 'The extension answered with error 404.',
    status: 404,
  });
  expect(await failureOf('/endless')).toMatchObject({
    message: 'The extension sent more than the app can take.',
  });
});

test('an answer that stalls half-way ends with the time limit', async () => {
  expect(await failureOf('/stalled', 200)).toEqual({ message: 'The extension did not answer in time.' });
});

test('nobody there is told apart from all other failures', async () => {
  const failing = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('no way'));
  expect(await failureOf('/')).toEqual({
    message: 'Cannot reach the extension (no way).',
    unreachable: true,
  });
  failing.mockRestore();
});

test.each([
  ['/new', 'http://ext.local/new'],
  ['https://ext.local/new', 'https://ext.local/new'],
  ['https://login.local/', null],
])('an extension that sends the app on to %s takes its secrets along: %s', async (place, followed) => {
  const answers = [
    new Response(null, { status: 302, headers: { Location: place } }),
    new Response('"there"'),
  ];
  const fetching = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async () => answers.shift() ?? Promise.reject(new Error('Too many.')));
  const headers = { 'X-Emby-Token': 'secret' };
  const answer = send({ url: 'http://ext.local/old', method: 'GET', headers });
  if (followed) expect(await answer).toBe('there');
  else await expect(answer).rejects.toThrow('The extension asked for https://login.local/');
  const asked = fetching.mock.calls.map(([url]) => url);
  expect(asked).toEqual(['http://ext.local/old', ...(followed ? [followed] : [])]);
  fetching.mockRestore();
});

test('a list of choices is read entry by entry', () => {
  const options = ['a', { value: 'b' }, { value: 'c', label: '' }, { value: '', label: 'None' }, 5, {}];
  expect(parseOptions({ options }).map(({ value, label }) => `${value}=${label}`)).toEqual([
    'a=a',
    'b=b',
    'c=c',
    '=None',
  ]);
  expect(parseOptions(Array(250).fill('x'))).toHaveLength(200);
  const long = 'x'.repeat(1001);
  expect(parseOptions([long, { value: 'a', label: long }])).toEqual([{ value: 'a', label: 'x'.repeat(200) }]);
  expect(() => parseOptions('x')).toThrow('The extension sent a list in a format the app cannot read.');
});

test.each([
  [
    '192.0.2.10:3000',
    [
      'http://192.0.2.10:3000/quorvane-extension.json',
      'http://192.0.2.10:3000/.well-known/quorvane-extension.json',
    ],
  ],
  ['https://192.0.2.10/ext/manifest.JSON?v=2', ['https://192.0.2.10/ext/manifest.JSON?v=2']],
  [
    ' http://192.0.2.10/ext/?x=1 ',
    [
      'http://192.0.2.10/ext/quorvane-extension.json',
      'http://192.0.2.10/ext/.well-known/quorvane-extension.json',
    ],
  ],
  ['  ', []],
  ['http://', []],
])('the manifest of "%s"', (address, urls) => {
  expect(manifestCandidates(address)).toEqual(urls);
});

test.each([
  ['Look (http://192.0.2.10/a?b=1).', 'http://192.0.2.10/a?b=1'],
  ['See https://x.example/wiki/Mercury_(planet)!', 'https://x.example/wiki/Mercury_(planet)'],
  ['(https://x.example/wiki/Mercury_(planet))', 'https://x.example/wiki/Mercury_(planet)'],
  ['"HTTP://X.example/a"b', 'http://x.example/a'],
  ['nothing here', null],
])('the link in "%s"', (text, link) => {
  expect(findLink(text)).toBe(link);
});

test('share targets and actions apply where they say', () => {
  const hosts = [' *.Video.Example '];
  const matching = [
    'https://video.example',
    'http://a.video.example/x',
    'http://badvideo.example',
    'ftp://video.example',
  ];
  expect(matching.map((link) => matchesHosts(link, hosts))).toEqual([true, true, false, false]);

  const film = { type: 'Movie', libraryName: 'films' };
  expect(matchesWhen(undefined, {})).toBe(true);
  expect(matchesWhen({ types: ['Movie'], libraries: [' Films '] }, film)).toBe(true);
  expect(matchesWhen({ libraries: ['Films'] }, { type: 'Movie' })).toBe(false);
  expect(matchesWhen({ types: [], pathPrefixes: ['/media'] }, { path: '/Media/a' })).toBe(false);
});
