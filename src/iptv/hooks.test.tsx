import { renderHook, waitFor } from '@testing-library/react';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { disk } from '../../tests/unit/memoryFiles';
import { startProvider } from '../../tests/unit/provider';
import { signInAs } from '../../tests/unit/signIn';
import { bindSession } from './binding';
import { channelsWhenLoaded, releaseChannels } from './channels';
import { useChannelView, useLiveView, useNowNext, useProviders } from './hooks';
import { iptv } from './iptv';
import { asProviderChannel } from './merged';
import { useMergedGuides, useMergedLists, useMergedSearch } from './mergedHooks';
import { ALL_PROVIDERS } from './records';
import { iptvState } from './store';
import { transport } from './transport';

vi.mock('@/platform/files', () => import('../../tests/unit/memoryFiles'));

let aerial: Awaited<ReturnType<typeof startProvider>>;
let ids: string[];
beforeAll(async () => {
  aerial = await startProvider();
  bindSession();
  signInAs('mara');
  ids = [await iptv.save(aerial.login()), await iptv.save(aerial.playlist())];
});
afterAll(() => aerial.close());
const names = (list: readonly { name: string }[]) => list.map(({ name }) => name);

test('a screen shows a provider’s channels, what is on, and what is searched for', async () => {
  await vi.waitFor(() => expect(releaseChannels()).toBe(true));
  const [id = ''] = ids;
  const { result, rerender } = renderHook(({ query, group }) => useChannelView(id, group, query), {
    initialProps: { query: '', group: 'g:Sport' },
  });
  expect(result.current).toMatchObject({ channels: [], searchReady: true });
  await waitFor(() => expect(names(result.current.channels)).toContain('Goalmouth'));
  await waitFor(() => expect(result.current.searchReady).toBe(true));
  rerender({ query: 'touchline', group: '' });
  expect(names(result.current.channels)).toEqual(['Touchline 1', 'Touchline 2', 'Touchline 3']);

  const [channel] = result.current.channels;
  const on = renderHook(() => useNowNext(id, channel, Date.now()));
  expect(on.result.current.now).toBeNull();
  iptv.requestNowNext(id, result.current.channels);
  await waitFor(() => expect(on.result.current.now?.title).toBeTruthy());
  const asked = (await aerial.requests()).filter((action) => action === 'get_short_epg');
  iptv.requestNowNext(id, result.current.channels);
  await waitFor(() => expect(Object.keys(iptvState().guides[id]?.channels ?? {})).toHaveLength(3));
  expect(asked.length).toBeLessThanOrEqual(3);
  expect((await aerial.requests()).filter((action) => action === 'get_short_epg')).toHaveLength(3);
});

test('a channel that a lost provider said nothing of is asked about again, a little later', async () => {
  const [id = ''] = ids;
  const channel = { id: '9', streamId: 9, name: 'Nine', group: '' };
  const programmes = () => iptvState().guides[id]?.channels[channel.id];
  await aerial.fail({ path: 'player_api', drop: true, times: 1 });
  iptv.requestNowNext(id, [channel]);
  await waitFor(() => expect(programmes()).toEqual([]));
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 300_000);
  iptv.requestNowNext(id, [channel]);
  now.mockRestore();
  await waitFor(() => expect(programmes()).toHaveLength(4));
});

test('what a provider said of a channel before it got another login doesn’t show', async () => {
  const id = await iptv.save(aerial.login('busy'));
  const [channel = { id: '1', streamId: 1, name: '', group: '' }] = iptvState().data[id]?.channels ?? [];
  const titles = () => iptvState().guides[id]?.channels[channel.id]?.map(({ title }) => title);
  let answer = (_: unknown) => {};
  const late = new Promise((resolve) => {
    answer = resolve;
  });
  const asked = vi.spyOn(transport, 'json').mockReturnValueOnce(late);
  iptv.requestNowNext(id, [channel]);
  await iptv.save(aerial.login(), id);
  answer({ epg_listings: [{ title: 'Old news', start_timestamp: 0, stop_timestamp: 4e9 }] });
  await waitFor(() => expect(titles()).toHaveLength(4));
  asked.mockRestore();
  await iptv.remove(id);
});

test('a channel whose programmes are all over isn’t asked about again and again', async () => {
  const [id = ''] = ids;
  const channel = { id: '10', streamId: 10, name: 'Ten', group: '' };
  const over = { epg_listings: [{ title: 'Old news', start_timestamp: 1, stop_timestamp: 2 }] };
  const asked = vi.spyOn(transport, 'json').mockResolvedValue(over);
  iptv.requestNowNext(id, [channel]);
  await waitFor(() => expect(iptvState().guides[id]?.channels[channel.id]).toBeDefined());
  iptv.requestNowNext(id, [channel]);
  expect(asked).toHaveBeenCalledTimes(1);
  asked.mockRestore();
});

test('all providers are searched together, and their favourites show without their lists', async () => {
  for (const id of ids) {
    const channel = iptvState().data[id]?.channels[2] ?? { id: '3', name: 'Kestrel', group: '' };
    iptv.toggleFavourite(id, channel);
  }
  await vi.waitFor(() => expect(releaseChannels()).toBe(true));
  const lists = renderHook(() => useMergedLists(true));
  expect(lists.result.current.favourites.map(({ channel }) => channel.name)).toEqual(['Kestrel', 'Kestrel']);
  expect(iptvState().data).toEqual({});

  const { result } = renderHook(() => useMergedSearch(true, 'kestrel'));
  expect(result.current.loading).toBe(true);
  await waitFor(() => expect(result.current.loading).toBe(false));
  expect(
    result.current.results.map(({ providerId, channel }) => `${ids.indexOf(providerId)} ${channel.name}`),
  ).toEqual(['0 Kestrel', '0 Kestrel+', '1 Kestrel', '1 Kestrel+']);
});

test('channels of a playlist tell what is on among those of all providers, too', async () => {
  const [, id = ''] = ids;
  const [channel = { id: '', name: '', group: '' }] = await channelsWhenLoaded(id);
  await vi.waitFor(() => expect(releaseChannels()).toBe(true));
  const showsWhatIsOn = async () => {
    const { result, unmount } = renderHook(() => {
      useMergedGuides([asProviderChannel(id, channel)]);
      return useNowNext(id, channel, Date.now());
    });
    await waitFor(() => expect(result.current.now?.title).toBeTruthy());
    unmount();
  };
  await showsWhatIsOn();
  expect(iptvState().data).toEqual({});

  // Of a new guide the list says what to keep.
  await vi.waitFor(() => expect(releaseChannels()).toBe(true));
  expect(disk.files.delete(`iptv/${id}/guide.json`)).toBe(true);
  await showsWhatIsOn();
  expect(iptvState().data[id]?.status).toBe('ready');
});

test('the view that joins all needs two providers', async () => {
  const { result } = renderHook(() => ({ view: useLiveView(), providers: useProviders() }));
  iptv.setActive(ALL_PROVIDERS);
  await waitFor(() => expect(result.current.view).toBe(ALL_PROVIDERS));
  const [first = '', second = ''] = ids;
  iptv.move(second, -1);
  await iptv.remove(first);
  await waitFor(() => expect(result.current).toMatchObject({ view: second, providers: [{ id: second }] }));
});
