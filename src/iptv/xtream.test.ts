import { expect, test } from 'vitest';
import {
  connectionLimitText,
  normalizeXtreamInput,
  parseXtreamAuth,
  parseXtreamShortEpg,
  parseXtreamStreams,
  xtreamApiUrl,
  xtreamLiveUrl,
} from './xtream';

test.each([
  [
    'tv.example:8080/get.php?username=a+b&password=%26&type=m3u',
    { server: 'http://tv.example:8080', username: 'a b', password: '&' },
  ],
  [' HTTPS://TV.example/box/c/ ', { server: 'https://TV.example/box' }],
  ['http://[::1]:80/player_api.php#x', { server: 'http://[::1]:80' }],
  ['ftp://tv.example', null],
  ['http://tv example', null],
  ['http://user:pass@tv.example', null],
  ['', null],
])('the address %s', (typed, login) => {
  expect(normalizeXtreamInput(typed)).toEqual(login);
});

test('names and passwords can’t change an address', () => {
  const login = { server: 'http://a', username: 'a/b', password: 'c&d=e' };
  expect(xtreamLiveUrl(login, 7, 'ts')).toBe('http://a/live/a%2Fb/c%26d%3De/7.ts');
  expect(xtreamApiUrl(login, 'x', { id: '1&2' })).toBe(
    'http://a/player_api.php?username=a%2Fb&password=c%26d%3De&action=x&id=1%262',
  );
});

const signedIn = (user: object) => parseXtreamAuth({ user_info: user });
test.each([
  [{ auth: ' 1.0 ', status: 'Active', max_connections: '2', active_cons: '1' }, true, null],
  [
    { auth: 1, max_connections: 1, active_cons: 1 },
    true,
    'This provider allows 1 stream at a time, and it is in use.',
  ],
  [
    { auth: 1, max_connections: '3', active_cons: 4 },
    true,
    'This provider allows 3 streams at a time, and all are in use.',
  ],
  [{ auth: 1, max_connections: '0', active_cons: 4 }, true, null],
  [{ auth: 0 }, 'denied', null],
  [{ auth: 1, status: 'EXPIRED' }, 'expired', null],
  [{ auth: 1, status: 'Banned' }, 'disabled', null],
])('the sign-in answer %o', (user, outcome, text) => {
  const auth = signedIn(user);
  expect(auth.ok || auth.reason).toBe(outcome);
  expect(connectionLimitText(auth)).toBe(text);
});

test('sloppy answers become valid records', () => {
  expect(parseXtreamAuth([])).toEqual({ ok: false, reason: 'answer' });
  const streams = [
    null,
    { stream_id: '12', num: 0, tv_archive: '1', tv_archive_duration: '7' },
    { stream_id: 12, name: 'Twice' },
    {},
  ];
  expect(parseXtreamStreams(streams, new Map())).toEqual([
    { id: '12', name: 'Channel 12', group: '', streamId: 12, number: 0, archiveDays: 7 },
  ]);
  const text = (words: string) => Buffer.from(words).toString('base64');
  const listings = [
    {
      title: text('Später'),
      start: '2026-03-01 12:00:00',
      end: '2026-03-01 13:00:00',
      description: text('x'.repeat(401)),
    },
    { title: 'Zapp', start_timestamp: 3, stop_timestamp: 4 },
    { title: 'News at 5', start_timestamp: 4, stop_timestamp: 5 },
    { title: '%%%', start_timestamp: '1', stop_timestamp: 2 },
    { title: text('Backwards'), start_timestamp: 2, stop_timestamp: 2 },
  ];
  expect(parseXtreamShortEpg({ epg_listings: listings })).toEqual([
    { start: 1000, stop: 2000, title: 'No title' },
    { start: 3000, stop: 4000, title: 'Zapp' },
    { start: 4000, stop: 5000, title: 'News at 5' },
    {
      start: Date.parse('2026-03-01T12:00Z'),
      stop: Date.parse('2026-03-01T13:00Z'),
      title: 'Später',
      description: `${'x'.repeat(399)}…`,
    },
  ]);
});
