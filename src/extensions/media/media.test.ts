import { expect, test, vi } from 'vitest';
import { signInAs } from '../../../tests/unit/signIn';
import { removeExtension, setEnabled, setGrant, upsertExtension } from '../store';
import { parseDownloadDescription, parsePreparing } from './downloadDescription';
import { flushExtensionReports, prune, queueReport, replay } from './reportOutbox';
import { buildReport, type PendingReport, sendReport, streamReports } from './reports';
import { parseStreamDescription } from './streamDescription';

const BASE = 'https://site.example/films';
const stream = (more: object) => parseStreamDescription({ stream: { url: 'a.mp4' }, ...more }, BASE);

test('streams: the first that can play, then the others, each once and from the extension alone', () => {
  const { candidates } = parseStreamDescription(
    {
      stream: { url: 'a.mp4', type: 'dash' },
      alternatives: [
        { url: 'https://elsewhere.example/a.mp4' },
        { url: 'b.M3U8' },
        { url: `${BASE}/b.M3U8` },
        { url: 'c', type: 'hls' },
        { url: 'd.mp4' },
        { url: 'e.mp4' },
      ],
    },
    BASE,
  );
  expect(candidates).toEqual([
    { url: `${BASE}/b.M3U8`, isHls: true },
    { url: `${BASE}/c`, isHls: true },
    { url: `${BASE}/d.mp4`, isHls: false },
  ]);
  for (const nothing of [null, [], 'x', {}, { stream: { url: '//elsewhere.example/a' } }])
    expect(() => parseStreamDescription(nothing, BASE)).toThrow('no stream the app can play');
});

test.each([
  [{ live: true, duration: 60, resume: 5 }, { live: true }],
  [
    { live: 1, duration: 60, resume: 5 },
    { duration: 60, resume: 5 },
  ],
  [
    { duration: 60, resume: 60 },
    { duration: 60, resume: undefined },
  ],
  [{ resume: 0 }, { resume: 0 }],
  [{ image: 'https://elsewhere.example/a.jpg' }, { artwork: undefined }],
  [{ report: { path: 'r', intervalSeconds: 2 } }, { report: undefined }],
  [{ report: { path: 'r' } }, { report: { url: `${BASE}/r`, intervalSeconds: 10 } }],
  [
    {
      segments: [
        { label: 'b', start: 9, end: 12 },
        { label: ' a ', start: 0, end: 5 },
        { label: 'c', start: 3, end: 3 },
        { label: ' ', start: 1, end: 2 },
      ],
    },
    {
      segments: [
        { label: 'a', start: 0, end: 5 },
        { label: 'b', start: 9, end: 12 },
      ],
    },
  ],
  [
    {
      subtitles: [
        { label: '' },
        { label: 'One', url: '1' },
        { id: '1', label: 'Twice', url: '2' },
        { label: 'Two', language: '', url: '3' },
      ],
    },
    {
      subtitles: [
        { label: 'One', language: null, url: `${BASE}/1` },
        { label: 'Two', language: null, url: `${BASE}/3` },
      ],
    },
  ],
  [{ next: { title: 'Next' } }, {}],
])('a stream described by %j', (more, expected) => {
  const described = stream(more);
  expect(described).toMatchObject(expected);
  expect(described.next).toBeUndefined();
});

test.each([
  [
    { preparing: true, url: 'a.mp4' },
    { progress: null, retryAfter: 5 },
  ],
  [{ preparing: { progress: 1.7, retryAfter: 0 } }, { progress: 1, retryAfter: 5 }],
  [{ preparing: { retryAfter: 600 } }, { progress: null, retryAfter: 600 }],
  [{ preparing: false, url: 'a.mp4' }, null],
  [[], null],
])('whether a file is still made: %j', (answer, expected) => {
  expect(parsePreparing(answer)).toEqual(expected);
});

test('a download is one file, or a choice of them, but never a playlist', () => {
  const read = (answer: unknown) => parseDownloadDescription(answer, BASE);
  const options = [
    { id: 'a', label: 'A', download: 'a' },
    { id: 'a', label: 'B', download: 'b' },
  ];
  expect(read({ url: 'f.mp4', bytes: 12.5, container: 'MKV', label: 'Large' })).toEqual({
    url: `${BASE}/f.mp4`,
    container: 'mkv',
    label: 'Large',
    subtitles: [],
    options: [],
  });
  expect(read({ url: 'f.m3u8', bytes: 12, subtitles: [{ label: 'x', url: 'x' }], options })).toEqual({
    subtitles: [],
    options: [{ id: 'a', label: 'A', download: `${BASE}/a` }],
  });
  for (const nothing of [null, { url: 'f.m3u8' }, { url: 'https://elsewhere.example/f.mp4' }])
    expect(() => read(nothing)).toThrow('no file the app can save');
});

test('a report tells tenths of seconds, and nothing that is not known', () => {
  const report = (position: number, rate: number, duration: number) =>
    JSON.stringify(buildReport('stop', 'kelp', { position, rate, duration, quality: null }));
  expect(report(12.25, 0, 0)).toBe(
    '{"event":"stop","mediaId":"kelp","position":12.3,"rate":1,"offline":false}',
  );
  expect(report(Number.NaN, 1.5, 540.04)).toContain(
    '"position":0,"rate":1.5,"offline":false,"duration":540}',
  );
});

test('what is watched, streamed or downloaded, an extension hears only while it may play', async () => {
  const sent = vi.fn(async (_: string) => new Response('{}'));
  vi.stubGlobal('fetch', sent);
  signInAs('mara');
  upsertExtension({
    manifestUrl: `${BASE}/x.json`,
    manifest: {
      schemaVersion: 2,
      id: 'site',
      name: 'Site',
      version: '1',
      baseUrl: BASE,
      permissions: ['playback'],
      contributes: {},
    },
    enabled: true,
    grants: { itemPath: false, jellyfinToken: false, playback: true, downloads: false },
    installedAt: 0,
  });
  const report = { position: 1, rate: 1, duration: 0, quality: null };
  const stream = streamReports('site', 'kelp', { url: `${BASE}/stream`, intervalSeconds: 10 }, {});
  const download = {
    extId: 'site',
    url: `${BASE}/download`,
    body: buildReport('stop', 'kelp', report, true),
  };
  /** What arrives from a film that goes on, and of one that was watched without a connection. */
  const heard = async () => {
    sent.mockClear();
    await stream.send('progress', report);
    await flushExtensionReports();
    return sent.mock.calls.map(([url]) => url.slice(BASE.length + 1)).join(' ');
  };
  const wait = () => queueReport('den.mara', download);

  wait();
  expect(await heard()).toBe('stream download');
  wait();
  setGrant('site', 'playback', false);
  expect(await heard()).toBe('');
  setGrant('site', 'playback', true);
  expect(await heard()).toBe('stream');
  wait();
  setEnabled('site', false);
  expect(await heard()).toBe('');
  // A film that ends with a change of account tells so for the one who watched it.
  signInAs('guest');
  expect(await heard()).toBe('');
  expect(await sendReport('den.mara', download)).toBe(true);
  signInAs('mara');
  setEnabled('site', true);
  signInAs('guest');
  expect(await heard()).toBe('stream');
  expect(await sendReport('den.mara', download)).toBe(false);
  signInAs('mara');
  wait();
  removeExtension('site');
  expect(await heard()).toBe('');
  vi.unstubAllGlobals();
});

const DAY = 24 * 3_600_000;
const NOW = 100 * DAY;
const pending = (extId: string, at = NOW): PendingReport => ({
  extId,
  url: `${BASE}/r`,
  at,
  body: buildReport('stop', `${at}`, { position: 1, rate: 1, duration: 0, quality: null }, true),
});

test('reports wait for a month, a hundred of each account, for the twenty accounts used last', () => {
  const many = Array.from({ length: 101 }, (_, at) => pending('a', NOW - 200 + at));
  const users = Array.from({ length: 21 }, (_, at) => [`user${at}`, [pending('a', NOW - at)]] as const);
  const kept = prune(
    {
      ...Object.fromEntries(users),
      user0: many,
      old: [pending('a', NOW - 31 * DAY), pending('a', NOW + DAY)],
    },
    NOW,
  );
  expect(Object.keys(kept)).toHaveLength(20);
  expect(kept.user1).toHaveLength(1);
  expect(kept.old).toBeUndefined();
  expect(prune({ many }, NOW).many?.map(({ at }) => at)).toEqual(many.slice(1).map(({ at }) => at));
});

test('an extension that fails holds back its own reports only', async () => {
  const reports = [pending('a', 1), pending('b', 2), pending('a', 3), pending('b', 4)];
  const asked: number[] = [];
  const arrived = await replay(reports, async ({ extId, at }) => {
    asked.push(at);
    return extId === 'b';
  });
  expect(arrived.map(({ at }) => at)).toEqual([2, 4]);
  expect(asked).toEqual([1, 2, 4]);
});
