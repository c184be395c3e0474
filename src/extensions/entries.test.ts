import { QueryClient } from '@tanstack/react-query';
import { expect, test } from 'vitest';
import { createGate } from '@/net/gates';
import { parseDetail, parseFeedPage, readEntry } from './entries';
import {
  entryDetailKey,
  feedQueryKey,
  flattenPages,
  isCapped,
  isExtensionFeedKey,
  type LoadedFeedPage,
  latestOnly,
  nextCursor,
  refreshExtensionFeeds,
  withFeedParams,
} from './feeds';

const BASE = 'http://ext.local/app';
const ELSEWHERE = 'http://other.local/x';

test.each<[string, object | null, object | null]>([
  ['by its id', { id: 'a', title: 'A' }, { key: 'a', id: 'a', title: 'A' }],
  ['by its title on the server', { itemId: 'j' }, { key: 'j', itemId: 'j' }],
  ['by its place', { title: 'A' }, { key: '2', title: 'A' }],
  ['nothing to show', { id: 'a' }, null],
  ['null for a text', { title: 'A', subtitle: null }, null],
  ['a link too long', { title: 'A', link: `http://x/${'x'.repeat(1000)}` }, null],
  ['another kind of link', { title: 'A', link: 'intent://x' }, { key: '2', title: 'A' }],
  [
    'extras that break a rule',
    { title: 'A', badge: 'x'.repeat(41), detail: ELSEWHERE, shareUrl: 'http://me:pw@x/', image: ELSEWHERE },
    { key: '2', title: 'A' },
  ],
  [
    'media that can only be saved',
    { title: 'A', media: { id: 'm', playback: ELSEWHERE, download: 'd' } },
    { key: '2', title: 'A', media: { id: 'm', kind: 'video', download: `${BASE}/d` } },
  ],
  ['media elsewhere', { title: 'A', media: { id: 'm', playback: ELSEWHERE } }, { key: '2', title: 'A' }],
  [
    'media of no length',
    { title: 'A', media: { id: 'm', playback: 'p', duration: -1 } },
    { key: '2', title: 'A' },
  ],
  ['no record', null, null],
])('an entry of a list: %s', (_, value, entry) => {
  expect(readEntry(value, 2, BASE)).toEqual(entry);
});

test('a page of a list keeps what reads, and fails only as a whole', () => {
  const items = [...Array(97).fill({ title: 'A' }), 5, {}, null];
  const action = { title: ' Open ', panel: 'desk' };
  expect(parseFeedPage({ items, next: 2, message: ' ', action }, BASE)).toMatchObject({ next: null });
  expect(parseFeedPage({ items, next: 'c', message: ` ${'x'.repeat(300)}`, action }, BASE)).toMatchObject({
    entries: { length: 97 },
    next: 'c',
    message: 'x'.repeat(200),
    action: { title: 'Open', panel: 'desk' },
  });
  for (const wrong of [[], null, {}, { items: [...items, 1] }])
    expect(() => parseFeedPage(wrong, BASE)).toThrow('The feed is not in the expected format.');
});

test('a page about an entry keeps what reads, up to its limits', () => {
  const action = (id: string, path = 'do') => ({ id, title: id, request: { path } });
  const page = parseDetail(
    {
      title: 'A',
      progress: 2,
      backdrop: 'b.jpg',
      lines: [' ', 'x'.repeat(121), ...'12345678'],
      actions: [
        action('a'),
        action('a', 'other'),
        action('b', ELSEWHERE),
        ...[...'cdefgh'].map((id) => action(id)),
      ],
      sections: [{ id: 's', title: 'S', feed: ELSEWHERE }],
    },
    BASE,
  );
  expect(page).toMatchObject({
    title: 'A',
    backdropUrl: `${BASE}/b.jpg`,
    lines: [...'123456'],
    sections: [],
  });
  expect(page.actions.map(({ id, request }) => `${id} ${request.path}`)).toEqual(
    [...'acdefg'].map((id) => `${id} do`),
  );
  expect(page).not.toHaveProperty('progress');
  expect(() => parseDetail({ title: '' }, BASE)).toThrow('The extension sent a page the app cannot read.');
  // Millions of elements that don't read would hold up the app for minutes.
  const many = Array(3e6).fill({});
  expect(parseDetail({ title: 'A', lines: many, actions: many, sections: many }, BASE).lines).toEqual([]);
});

/** Keys that are numbers are places. */
const page = (cursor: string | undefined, next: string | null, ...keys: string[]): LoadedFeedPage => ({
  cursor,
  next,
  rows: keys.map((key) => ({ entry: { key, ...(Number.isNaN(Number(key)) && { id: key }) } })),
});

test('a list ends by itself, in a circle, or after twenty pages', () => {
  expect(nextCursor([page(undefined, 'a'), page('a', 'b')])).toBe('b');
  expect(nextCursor([page(undefined, 'a'), page('a', 'b'), page('b', 'a')])).toBeUndefined();
  const many = Array.from({ length: 20 }, (_, at) => page(`${at}`, `${at + 1}`));
  expect([nextCursor(many.slice(1)), nextCursor(many), isCapped(many)]).toEqual(['20', undefined, true]);
  const rows = flattenPages([page(undefined, 'a', 'x', '1'), page('a', null, 'x', '1', 'z')]);
  expect(rows.map(({ entry }) => entry.key)).toEqual(['x', '1', '1.1', 'z']);
});

test('a search that was overtaken has no result', async () => {
  const gate = createGate();
  const first = latestOnly(gate, async () => 'first');
  const second = latestOnly(gate, async () => 'second');
  await expect(first).rejects.toThrow('A newer search replaced this one.');
  expect(await second).toBe('second');
  const request = { url: `${BASE}/feed?query=old&x=1`, method: 'GET', headers: {} };
  expect(withFeedParams(request, { query: '', cursor: 'a b' }).url).toBe(
    `${BASE}/feed?query=&x=1&cursor=a+b`,
  );
});

test('the lists of one extension are refreshed without the others', async () => {
  const cache = new QueryClient();
  const scope = { serverId: 's', userId: 'u' };
  const own = feedQueryKey(scope, 'e', 'feed', null);
  const others = [feedQueryKey(scope, 'f', 'feed', null), entryDetailKey(scope, 'e', BASE)];
  for (const key of [own, ...others]) cache.setQueryData(key, 1);
  await refreshExtensionFeeds(cache, scope, 'e');
  const stale = [own, ...others].map((key) => cache.getQueryState(key)?.isInvalidated);
  expect(stale).toEqual([true, false, false]);
  expect([own, ...others].map((key) => isExtensionFeedKey(key, 'e'))).toEqual([true, false, false]);
});
