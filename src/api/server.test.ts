import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import axios from 'axios';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findServer } from './server';

const INFO = { Id: 'd3n', Version: '10.11.11', ServerName: 'Den' };

/** What each path answers: a status, where it leads, or a body. */
const ANSWERS: Record<string, number | string | object> = {
  '/new/System/Info/Public': { ...INFO, StartupWizardCompleted: false },
  '/loading/System/Info/Public': 503,
  '/System/Info/Public': '/jellyfin/web/',
  '/jellyfin/web/': '<html>',
  '/jellyfin/System/Info/Public': INFO,
  '/moved/System/Info/Public': '/media/System/Info/Public',
  '/media/System/Info/Public': INFO,
  '/starting/System/Info/Public': { id: 'd3n', version: '10.11.11' },
  '/blog/System/Info/Public': '<html>',
  '/circle/System/Info/Public': '/circle2/web/',
  '/circle2/web/': '<html>',
  '/circle2/System/Info/Public': '/circle/web/',
  '/circle/web/': '<html>',
  '/broken/System/Ping': 500,
};

const BUSY = 'Jellyfin Server is loading. Please try again shortly.';

let server: Server;
let url: string;
beforeAll(async () => {
  axios.defaults.adapter = 'http';
  server = createServer(({ url: path = '' }, response) => {
    const answer = ANSWERS[path] ?? 404;
    if (typeof answer === 'number') response.writeHead(answer).end(BUSY);
    else if (typeof answer === 'string' && answer.startsWith('/'))
      response.writeHead(302, { location: answer }).end();
    else if (typeof answer === 'string') response.end(answer);
    else response.end(JSON.stringify(answer));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => server.close());

test.each([
  ['behind a base path', '', '/jellyfin'],
  ['typed with its web page', '/jellyfin/web/index.html', '/jellyfin'],
  ['behind a redirect', '/moved', '/media'],
])('a server is found %s', async (_, typed, found) => {
  expect(await findServer(url.replace('http://', '') + typed)).toEqual({ url: url + found, info: INFO });
});

test.each([
  ['', 'Enter a server address, for example https://'],
  ['/starting', 'The server is still starting. Try again in a minute.'],
  ['/loading', 'The server is still starting. Try again in a minute.'],
  ['/new', 'This server is not set up yet.'],
  ['/nowhere', 'This address does not look like a Jellyfin server.'],
  ['/blog', 'This address does not look like a Jellyfin server.'],
  ['/circle', 'This address does not look like a Jellyfin server.'],
])('a lookup of "%s" says what is wrong', async (typed, message) => {
  await expect(findServer(typed && url + typed)).rejects.toThrow(message);
});

test('a cancelled lookup ends at once', async () => {
  const cancel = new AbortController();
  const lookup = findServer(url, cancel.signal);
  cancel.abort();
  await expect(lookup).rejects.toMatchObject({ code: 'ERR_CANCELED' });
});
