import { renderHook, waitFor } from '@testing-library/react';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { disk } from '../../../tests/unit/memoryFiles';
import { startProvider } from '../../../tests/unit/provider';
import { signInAs } from '../../../tests/unit/signIn';
import { bindSession } from '../binding';
import { releaseChannels } from '../channels';
import { iptv } from '../iptv';
import { transport } from '../transport';
import { allFile, writeVodCache } from './cacheFiles';
import { ALL_CATEGORY, loadAll, loadCategory, loadInfo, refreshCatalogue } from './catalogue';
import { useVodCategory, useVodInfo, useVodKinds, useVodSearch } from './hooks';
import { playOrder, resumeAt } from './lists';
import { episodeRequest, filmRequest, vodListsOf } from './playing';
import { resetVodState, vodState } from './store';

vi.mock('@/platform/files', () => import('../../../tests/unit/memoryFiles'));

let aerial: Awaited<ReturnType<typeof startProvider>>;
let xtream: string;
let m3u: string;
beforeAll(async () => {
  aerial = await startProvider();
  bindSession();
  signInAs('mara');
  xtream = await iptv.save(aerial.login());
  m3u = await iptv.save(aerial.playlist());
});
afterAll(() => aerial.close());

/** The playlist's guide may still be on its way. */
const requests = async () => (await aerial.requests()).filter((request) => request !== '/guide.xml.gz');
const asked = async (work: () => Promise<unknown>) => {
  const before = (await requests()).length;
  await work();
  return (await requests()).slice(before);
};

test('a catalogue is asked for once a day, and shows while it is renewed', async () => {
  const all = () => vodState().all[`${xtream}:film`];
  expect(await asked(() => Promise.all([loadAll(xtream, 'film'), loadAll(xtream, 'film')]))).toEqual([
    'get_vod_streams',
  ]);
  expect(all()?.data.titles[0]).toMatchObject({ name: 'The Ferryman’s Accounts', year: 2024, rating: 8.2 });
  // Its categories are cut from it.
  expect(await asked(() => loadCategory(xtream, 'film', '2'))).toEqual([]);
  expect(vodState().lists[`${xtream}:film:2`]?.data).toHaveLength(5);

  resetVodState();
  expect(await asked(() => loadAll(xtream, 'film'))).toEqual([]);
  const file = `iptv/${xtream}/vod/film-all.json`;
  disk.files.set(file, (disk.files.get(file) ?? '').replace(/"savedAt":\d+/, '"savedAt":1'));
  resetVodState();
  await aerial.fail({ path: 'player_api', status: 500 });
  await loadAll(xtream, 'film');
  expect(all()).toMatchObject({
    status: 'ready',
    refreshing: false,
    error: 'The provider did not send the list (HTTP 500).',
  });
  expect(all()?.data.titles).toHaveLength(28);
  await aerial.heal();
  expect(await asked(() => refreshCatalogue(xtream, 'film'))).toEqual(
    expect.arrayContaining(['get_vod_categories', 'get_vod_streams']),
  );
  expect(all()?.error).toBeNull();
});

test.each([
  ['an empty moment', [], 'The provider did not send the list.'],
  ['an expired subscription', { user_info: { auth: 1, status: 'Expired' } }, /has expired/],
  ['a gateway in its place', { error: 'Sign in to this network.' }, /cannot read/],
])('%s of the provider takes no films away', async (_case, json, error) => {
  await refreshCatalogue(xtream, 'film');
  const file = disk.files.get(`iptv/${xtream}/vod/film-all.json`);
  await aerial.fail({ path: 'player_api', json });
  await refreshCatalogue(xtream, 'film');
  await aerial.heal();
  expect(vodState().all[`${xtream}:film`]).toMatchObject({
    status: 'ready',
    error: expect.stringMatching(error),
  });
  expect(vodState().all[`${xtream}:film`]?.data.titles).toHaveLength(28);
  expect(vodState().categories[`${xtream}:film`]?.data).not.toEqual([]);
  expect(disk.files.get(`iptv/${xtream}/vod/film-all.json`)).toBe(file);
});

test('screens find the films and series of a playlist, also before its list is loaded', async () => {
  await vi.waitFor(() => expect(releaseChannels()).toBe(true));
  resetVodState();
  const { result } = renderHook(() => ({
    all: useVodCategory(m3u, 'series', ALL_CATEGORY),
    found: useVodSearch(m3u, 'film', 'garden ceres'),
    kinds: useVodKinds(m3u),
  }));
  await waitFor(() => expect(result.current.all.status).toBe('ready'));
  expect(result.current.all.data.map(({ name }) => name)).toContain('Inspector Quill');
  await waitFor(() =>
    expect(result.current.found.results.map(({ name }) => name)).toEqual(['A Garden on Ceres']),
  );
  expect(result.current.kinds).toEqual({ film: true, series: true });

  // Loaded again, they stay where they show; that it failed is told.
  await aerial.fail({ path: 'tv.m3u', status: 500, times: 1 });
  await refreshCatalogue(m3u, 'series');
  expect(vodState().categories[`${m3u}:series`]).toMatchObject({ status: 'ready', refreshing: false });
  expect(vodState().categories[`${m3u}:series`]?.error).toContain('HTTP 500');
  await refreshCatalogue(m3u, 'series');
  expect(vodState().categories[`${m3u}:series`]?.error).toBeNull();
  expect(result.current.all.data.map(({ name }) => name)).toContain('Inspector Quill');

  const [series] = result.current.all.data;
  const info = renderHook(() => useVodInfo(m3u, 'series', series?.id));
  await waitFor(() =>
    expect(info.result.current.data?.seasons?.map(({ name }) => name)).toEqual([
      'Season 1',
      'Season 2',
      'Specials',
    ]),
  );
  await loadInfo(m3u, 'film', 'gone');
  expect(vodState().info[`${m3u}:film:gone`]?.error).toBe('This title is not in the list any more.');
});

test('films and episodes play, and go on where they were left', async () => {
  await Promise.all([loadAll(xtream, 'film'), loadAll(xtream, 'series')]);
  const film = vodState().all[`${xtream}:film`]?.data.titles[5];
  const series = vodState().all[`${xtream}:series`]?.data.titles[0];
  if (!film || !series) throw new Error('no titles');
  await loadInfo(xtream, 'series', series.id);
  const request = filmRequest(xtream, film, { ext: 'm3u8', year: 1, duration: 7200 }, 60);
  const [item] = request.items;
  if (!item) return;
  expect(item).toMatchObject({ kind: 'film', title: film.name, year: film.year, duration: 7200 });
  expect((await request.source.resolve(item)).candidates).toEqual([
    { url: `${aerial.url}/movie/aerial/aerial/${film.id}.m3u8`, isHls: true },
  ]);
  request.source.savePosition?.(item, 3000, 7200, 'playing');
  expect(resumeAt(vodListsOf(xtream), 'film', film.id)).toBe(3000);

  const episodes = playOrder(vodState().info[`${xtream}:series:${series.id}`]?.data?.seasons ?? []);
  const run = episodeRequest(xtream, series, episodes, { id: episodes[2]?.id ?? '' }, 0);
  expect([run.items.length, run.index, run.items.at(-1)?.season]).toEqual([11, 2, 0]);
  expect(run.items[2]).toMatchObject({
    title: 'The Barge Woman',
    seriesName: 'The Lockkeepers',
    season: 1,
    episode: 3,
  });
  const [file] = (await run.source.resolve(run.items[2] ?? item)).candidates;
  expect((await fetch(file?.url ?? '', { method: 'HEAD' })).status).toBe(200);

  await iptv.remove(xtream);
  expect((await request.source.resolve(item)).unsupported).toBe('This provider was removed.');
  request.source.savePosition?.(item, 4000, 7200, 'playing');
  expect(vodState().vodLists[xtream]).toBeUndefined();
});

test('with another login of the provider its films come anew, and those of the old login don’t count', async () => {
  const id = await iptv.save(aerial.login('busy'));
  let answer = () => {};
  const late = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const asked = vi.spyOn(transport, 'items').mockImplementationOnce(async function* () {
    await late;
    yield [{ stream_id: 1, name: 'Of the old login' }];
  });
  const { result } = renderHook(() => useVodCategory(id, 'film', ALL_CATEGORY));
  await waitFor(() => expect(asked).toHaveBeenCalled());
  await writeVodCache(id, allFile('film'), [{ id: '1', name: 'Of the old login' }]);
  await iptv.save(aerial.login(), id);
  answer();
  await waitFor(() => expect(result.current.status).toBe('ready'));
  expect(result.current.data).toHaveLength(28);
  asked.mockRestore();
});
