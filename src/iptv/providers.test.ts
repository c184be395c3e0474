import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/accounts/stores';
import { useOnlineStore } from '@/net/reachability';
import { disk } from '../../tests/unit/memoryFiles';
import { startProvider } from '../../tests/unit/provider';
import { signInAs } from '../../tests/unit/signIn';
import { bindSession } from './binding';
import { channelsWhenLoaded, refresh, releaseChannels } from './channels';
import { followConnection } from './comeBack';
import { IptvError, iptvErrorText } from './errors';
import { loadGuide } from './guides';
import { iptv } from './iptv';
import { playMergedRequest, playRequest } from './liveRequests';
import { asProviderChannel } from './merged';
import { EMPTY_GUIDE, nowNextOf } from './nowNext';
import { saveSnapshot } from './providerSet';
import { ALL_PROVIDERS, dictionary } from './records';
import { readSecrets } from './secrets';
import { iptvState, patchData, setEntry } from './store';
import { transport } from './transport';
import { toggleFavouriteChannel } from './userLists';
import { loadAll } from './vod/catalogue';
import { vod } from './vod/hooks';
import { vodState } from './vod/store';

vi.mock('@/platform/files', () => import('../../tests/unit/memoryFiles'));

let aerial: Awaited<ReturnType<typeof startProvider>>;
beforeAll(async () => {
  aerial = await startProvider();
  bindSession();
});
afterAll(() => aerial.close());
let users = 0;
beforeEach(async () => {
  await aerial.reset();
  disk.writeMs = 0;
  disk.files.clear();
  signInAs(`user${++users}`);
});

test('providers of both kinds are there with their channels, films and guide, also after a restart', async () => {
  const xtream = await iptv.save(aerial.login());
  const m3u = await iptv.save(aerial.playlist());
  const { order, providers } = iptvState().providers;
  expect(order.map((id) => providers[id]?.name)).toEqual(['Xtream', 'xtream 2']);
  expect(iptvState().activeId).toBe(m3u);
  expect([xtream, m3u].map((id) => iptvState().data[id]?.channels.length)).toEqual([104, 104]);
  expect(providers[m3u]).toMatchObject({ channelCount: 104, hasGuide: true });
  expect(vodState().m3u[m3u]?.series.find(({ name }) => name === 'The Lockkeepers')?.episodes).toHaveLength(
    11,
  );

  // Channels without a guide id are found by their name.
  const [nameless] = (iptvState().data[m3u]?.channels ?? []).filter(({ epgId }) => !epgId);
  await vi.waitFor(() => {
    const on = nameless && nowNextOf(m3u, nameless, Date.now());
    expect(on?.now?.stop).toBe(on?.next?.start);
    expect(on?.now?.title).toBeTruthy();
  });

  await vi.waitFor(() => expect(releaseChannels()).toBe(true));
  const before = await aerial.requests();
  expect(await channelsWhenLoaded(m3u)).toHaveLength(104);
  expect(await aerial.requests()).toEqual(before);
});

test('what a sloppy provider sends is put right', async () => {
  const id = await iptv.save(aerial.playlist('/sloppy/tv.m3u'));
  const channels = iptvState().data[id]?.channels ?? [];
  expect(channels).toHaveLength(40);
  expect(new Set(channels.map((channel) => channel.id)).size).toBe(40);
  expect(channels[6]).toMatchObject({ name: 'Parade, the best of it', group: 'General' });
  expect(channels[5]).toMatchObject({ name: 'constructor', group: 'constructor', epgId: '__proto__' });
  await vi.waitFor(() => expect(iptvState().guideStatus[id]).toBe('ready'));
  const byName = { id: '', name: ' TANDEM ' };
  expect(nowNextOf(id, byName, Date.now()).now?.title).toMatch(/ & Co$/);

  const latin = await iptv.save(aerial.playlist('/sloppy/latin.m3u'));
  expect(iptvState().data[latin]?.channels).toHaveLength(104);
  expect(JSON.stringify(iptvState().data[latin]?.channels)).not.toContain('\ufffd');

  const server = { ...aerial.login(), server: `${aerial.url}/sloppy` } as never;
  const other = await iptv.save(server);
  expect(
    iptvState()
      .data[other]?.channels.slice(3, 5)
      .map(({ name }) => name),
  ).toEqual(['Kestrel+', 'Channel 5']);
  expect(iptvState().data[other]?.channels).toHaveLength(40);
});

test('a provider that refuses is not added, and leaves nothing behind', async () => {
  const refusals = { expired: /expired/, banned: /turned this account off/, nobody: /did not accept/ };
  for (const [name, text] of Object.entries(refusals))
    expect(iptvErrorText(await iptv.save(aerial.login(name)).catch((failure) => failure))).toMatch(text);
  const noList = await iptv.save(aerial.playlist('/guide.xml')).catch((failure) => failure);
  expect(iptvErrorText(noList)).toBe('This address does not give an M3U playlist.');
  expect(iptvState().providers.order).toEqual([]);
  expect(disk.files.size).toBe(0);
});

test('a list that fails to come again leaves the old one, with a text that says why', async () => {
  const id = await iptv.save(aerial.playlist());
  const { channels } = iptvState().data[id] ?? {};
  const saved = disk.files.get(`iptv/${id}/channels.json`);
  const text = await (await fetch(`${aerial.url}/tv.m3u`)).text();
  const half = text.slice(0, text.indexOf('#EXTINF', text.length / 2) + 20);
  const failures: [object, string][] = [
    [{ bytes: Buffer.byteLength(half) }, 'The provider did not send the list.'],
    [{ status: 404 }, 'The provider does not have this list (HTTP 404).'],
    [{ status: 500 }, 'The provider did not send the list (HTTP 500).'],
    [{ status: 401 }, 'The provider did not accept the user name or password.'],
    [{ drop: true }, 'Cannot reach the provider. Check the address and the connection.'],
  ];
  for (const [fault, error] of failures) {
    await aerial.fail({ path: 'tv.m3u', ...fault });
    await Promise.all([refresh(id), refresh(id)]);
    await aerial.heal();
    expect(iptvState().data[id]).toMatchObject({ status: 'ready', error, refreshing: false });
    expect(iptvState().data[id]?.channels).toBe(channels);
  }
  expect(disk.files.get(`iptv/${id}/channels.json`)).toBe(saved);
  await refresh(id);
  expect(iptvState().data[id]?.error).toBeNull();

  // Also where it isn't in the memory when a new one is asked for.
  await vi.waitFor(() => expect(releaseChannels()).toBe(true));
  await aerial.fail({ path: 'tv.m3u', bytes: Buffer.byteLength(half) });
  await refresh(id);
  expect(iptvState().data[id]).toMatchObject({ status: 'ready', error: failures[0]?.[1] });
  expect(iptvState().data[id]?.channels).toHaveLength(104);

  // A device that was full has none: the new one comes once.
  await aerial.heal();
  await vi.waitFor(() => expect(releaseChannels()).toBe(true));
  disk.files.clear();
  const downloads = async () => (await aerial.requests()).filter((path) => path === '/tv.m3u').length;
  const before = await downloads();
  await refresh(id);
  expect(await downloads()).toBe(before + 1);
});

test('what failed to load comes by itself once there is a connection again', async () => {
  followConnection();
  const m3u = await iptv.save(aerial.playlist());
  const id = await iptv.save(aerial.login());
  await vi.waitFor(() => expect(releaseChannels()).toBe(true));
  await channelsWhenLoaded(m3u);
  await vi.waitFor(() => expect(iptvState().guideStatus[m3u]).toBe('ready'));
  setEntry('guides', m3u, EMPTY_GUIDE);
  setEntry('guideStatus', m3u, 'idle');
  disk.files.clear();
  await aerial.fail({ path: '.', drop: true });
  await Promise.all([channelsWhenLoaded(id), loadAll(id, 'film'), loadGuide(m3u, false)]);
  await aerial.heal();
  const states = () => [
    iptvState().data[id]?.status,
    vodState().all[`${id}:film`]?.status,
    iptvState().guideStatus[m3u],
  ];
  expect(states()).toEqual(['error', 'error', 'error']);
  for (const reachable of [false, true]) useOnlineStore.setState({ reachable });
  await vi.waitFor(() => expect(states()).toEqual(['ready', 'ready', 'ready']));

  patchData(id, { error: iptvErrorText(new IptvError('tooLarge')) });
  for (const reachable of [false, true]) useOnlineStore.setState({ reachable });
  expect(iptvState().data[id]?.refreshing).toBe(false);
});

test('groups that a provider leaves out for a moment stay', async () => {
  const id = await iptv.save(aerial.login());
  const { channels } = iptvState().data[id] ?? {};
  const { json } = transport;
  const answers = vi
    .spyOn(transport, 'json')
    .mockImplementation((url, options) =>
      url.includes('categories') ? Promise.resolve([]) : json(url, options),
    );
  await refresh(id);
  answers.mockRestore();
  expect(iptvState().data[id]?.error).toBe('The provider did not send the list.');
  expect(iptvState().data[id]?.channels).toBe(channels);
});

test('what was on its way for one user never shows to the next', async () => {
  const id = await iptv.save(aerial.playlist());
  const owner = iptvState().providers;
  await aerial.fail({ path: 'tv.m3u|player_api', delayMs: 150 });
  const adding = iptv.save(aerial.login()).catch((failure: Error) => failure);
  const refreshing = refresh(id);
  signInAs('somebody');
  const theirs = iptvState();
  expect(theirs.providers.order).toEqual([]);
  await refreshing;
  expect(await adding).toBeInstanceOf(Error);
  expect(iptvState()).toBe(theirs);
  expect(vodState().m3u[id]).toBeUndefined();
  signInAs(`user${users}`);
  expect(iptvState().providers).toEqual(owner);
});

test('a removed provider stays removed, whatever is still being written or loaded', async () => {
  disk.writeMs = 60;
  const adding = iptv.save(aerial.playlist());
  await vi.waitFor(() => expect(iptvState().providers.order).toHaveLength(1));
  const id = iptvState().providers.order[0] ?? '';
  iptv.rememberSearch(id, 'news');
  const editing = iptv.save(aerial.login(), id).catch((failure: Error) => failure);
  await iptv.remove(id);
  await adding;
  expect(await editing).toBeInstanceOf(Error);
  await vod.refresh(id, 'film');
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect([...disk.files.keys()]).toEqual([]);
  expect(readSecrets(id)).toEqual({});
  expect(storage.getString(`iptv.searches.${id}`)).toBeUndefined();
  const { activeId, data, guides, lists } = iptvState();
  expect([activeId, data, guides, lists]).toEqual([null, {}, {}, {}]);
});

test('two users of a device share a provider, and nothing else of it', async () => {
  const own = await iptv.save(aerial.login());
  const provider = iptv.provider(own);
  const share = () => {
    const shared = { ...provider, id: 'sh_1', sharedBy: { userId: 'boss', name: 'Boss' } };
    saveSnapshot({ providers: dictionary({ sh_1: shared as never }), order: ['sh_1'] });
  };
  share();
  iptv.toggleFavourite('sh_1', { id: '3', name: 'Kestrel', group: '' });
  iptv.rememberSearch(ALL_PROVIDERS, 'news');
  signInAs('neighbour');
  share();
  expect(iptv.toggleFavourite('sh_1', { id: '3', name: 'Kestrel', group: '' })).toBe(true);
  iptv.rememberSearch(ALL_PROVIDERS, 'football');
  await iptv.remove('sh_1');
  signInAs(`user${users}`);
  expect(iptv.toggleFavourite('sh_1', { id: '3', name: 'Kestrel', group: '' })).toBe(false);
  iptv.rememberSearch(ALL_PROVIDERS, 'films');
  expect(iptvState().searches[ALL_PROVIDERS]?.queries).toEqual(['films', 'news']);
});

test('a guide that is too long isn’t downloaded again each time that Live TV shows', async () => {
  const id = await iptv.save(aerial.playlist());
  await vi.waitFor(() => expect(iptvState().guideStatus[id]).toBe('ready'));
  const asked = vi.spyOn(transport, 'text').mockImplementation(() => {
    throw new Error('too large');
  });
  setEntry('guides', id, EMPTY_GUIDE);
  await loadGuide(id, true);
  await loadGuide(id, false);
  expect(asked).toHaveBeenCalledTimes(1);
  asked.mockRestore();
  // An hour later the provider may have a whole one.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000);
  await loadGuide(id, false);
  vi.mocked(Date.now).mockRestore();
  expect(iptvState().guides[id]?.to).toBeGreaterThan(Date.now());
});

test('half a guide takes no whole one’s place', async () => {
  const id = await iptv.save({ ...aerial.playlist(), guideUrl: `${aerial.url}/guide.xml` } as never);
  await vi.waitFor(() => expect(iptvState().guideStatus[id]).toBe('ready'));
  const guide = iptvState().guides[id];
  await aerial.fail({ path: 'guide.xml', cut: true });
  await loadGuide(id, true);
  expect(iptvState().guides[id]).toBe(guide);
  setEntry('guides', id, EMPTY_GUIDE);
  await loadGuide(id, true);
  expect(Object.keys(iptvState().guides[id]?.channels ?? {})).not.toEqual([]);
});

test('on a full device an edited provider stays as it was', async () => {
  const id = await iptv.save(aerial.login());
  vi.spyOn(storage, 'set').mockImplementationOnce(() => {
    throw new Error('The device is full');
  });
  await expect(iptv.save({ ...aerial.login('busy'), name: 'Busy' }, id)).rejects.toThrow('full');
  expect(readSecrets(id).username).toBe('aerial');
  expect(iptv.provider(id)?.name).toBe('Xtream');
  expect(iptvState().data[id]).toMatchObject({ status: 'ready', error: null });
});

test.each([
  ['login', /\/live\/aerial\/aerial\/1\.ts$/],
  ['playlist', /\/live\/aerial\/aerial\/5\.ts$/],
] as const)('a favourite of a %s plays without the list of its provider', async (kind, address) => {
  const id = await iptv.save(aerial[kind]());
  const channel = iptvState().data[id]?.channels[kind === 'login' ? 0 : 4];
  if (!channel) throw new Error('no channels');
  toggleFavouriteChannel(id, channel);
  await vi.waitFor(() => expect(releaseChannels()).toBe(true));
  const { source } = playRequest(id, [], channel);
  expect((await source.resolve(channel.id)).candidates[0]?.url).toMatch(address);
  expect(iptvState().data[id]).toBeUndefined();
});

test('a channel plays with the login of the moment, even while its list is still on its way', async () => {
  const xtream = await iptv.save(aerial.login('busy'));
  const m3u = await iptv.save(aerial.playlist());
  const channels = [xtream, m3u].flatMap((id) => iptvState().data[id]?.channels.slice(4, 5) ?? []);
  const [first, second] = channels.map((channel, at) => asProviderChannel(at ? m3u : xtream, channel));
  if (!first || !second) throw new Error('no channels');
  const { source } = playMergedRequest([first, second], second);

  expect(await source.resolve(first.key)).toEqual({
    candidates: [{ url: `${aerial.url}/live/busy/busy/5.ts`, isHls: false }],
    userAgent: null,
    unsupported: null,
  });
  expect(await source.explainFailure?.(first.key)).toBe(
    'This provider allows 1 stream at a time, and it is in use.',
  );
  await iptv.save(aerial.login(), xtream);
  expect((await source.resolve(first.key)).candidates[0]?.url).toContain('/live/aerial/aerial/5.ts');

  await vi.waitFor(() => expect(releaseChannels()).toBe(true));
  void channelsWhenLoaded(m3u);
  expect((await source.resolve(second.key)).userAgent).toBe('Box/2');
  // Also on a device without room for what was watched.
  vi.spyOn(storage, 'set').mockImplementationOnce(() => {
    throw new Error('The device is full');
  });
  source.onStart?.(second.key);
  expect(iptvState().lists[m3u]?.recents[0]?.id).toBe(second.channel.id);

  await iptv.remove(m3u);
  const gone = playRequest(m3u, [], { id: '1', name: '', group: '' }).source;
  expect((await gone.resolve('1')).unsupported).toBe('This channel is not in the list any more.');
});
