import { diag } from '@/basics/diag';
import { wait } from '@/basics/wait';
import { createKeyedGate } from '@/net/gates';
import { channelsLines, findSavedChannel, readChannels } from './channelsFile';
import { IptvError, iptvErrorText, isMoment, warn } from './errors';
import { fetchChannels } from './fetchChannels';
import { iptvFiles } from './files';
import { loadGuide } from './guides';
import { prepareTables, withSnaps } from './lists';
import { dropProgrammeIndex } from './programmes/ledger';
import { updateRecord } from './providerSet';
import {
  type ChannelLists,
  dictionary,
  type IptvChannel,
  type IptvProvider,
  type ProviderSecrets,
} from './records';
import { buildSearchIndexInSteps } from './search';
import { readSecrets, writeSecrets } from './secrets';
import {
  EMPTY_DATA,
  iptvState,
  loadLists,
  patchData,
  providerById,
  saveLists,
  setEntry,
  setIptvState,
} from './store';
import { createPauses } from './transport';
import { M3uSplitter } from './vod/m3uTitles';
import type { M3uVod } from './vod/records';
import { setM3uVod } from './vod/store';

// The channel list of each provider: from its file first, and from the provider when that is old or missing.

const LIST_MAX_AGE_MS = 86_400_000;
const CHANNELS_FILE = 'channels.json';
const SPLIT_STEP = 5000;
const DRAWING_MS = 100;

/** Every reading and every download takes a token: only the newest of a provider may show its list. */
const gate = createKeyedGate();
const reading = new Map<string, Promise<void>>();
const refreshing = new Map<string, Promise<void>>();

/** A provider's work, for as long as it goes on. */
function during(table: Map<string, Promise<void>>, id: string, work: Promise<void>): Promise<void> {
  const noted = work.finally(() => {
    if (table.get(id) === noted) table.delete(id);
  });
  table.set(id, noted);
  return noted;
}

/** What a provider's list is cut up into, before any of it shows. */
export type PreparedList = { live: readonly IptvChannel[]; vod: M3uVod | null };

export async function prepareList(
  { kind }: IptvProvider,
  channels: readonly IptvChannel[],
): Promise<PreparedList> {
  const pause = createPauses();
  if (kind === 'xtream') {
    await prepareTables(channels, pause);
    return { live: channels, vod: null };
  }
  const splitter = new M3uSplitter();
  for (let at = 0; at < channels.length; at += SPLIT_STEP) {
    splitter.add(channels.slice(at, at + SPLIT_STEP));
    await pause();
  }
  const { live } = splitter;
  await prepareTables(live, pause);
  return { live, vod: splitter.vod() };
}

export function listsOf(id: string): ChannelLists {
  return iptvState().lists[id] ?? loadLists(id);
}

export function showChannels(id: string, { live, vod }: PreparedList): void {
  const began = performance.now();
  setM3uVod(id, vod);
  patchData(id, { status: 'ready', channels: live, index: null, error: null, refreshing: false });
  void indexChannels(id, live);
  diag('iptv', 'list-show', { ms: performance.now() - began, size: live.length });
  const before = listsOf(id);
  const lists = withSnaps(before, live);
  if (lists !== iptvState().lists[id]) setEntry('lists', id, lists);
  if (lists !== before) saveLists(id, lists);
}

async function indexChannels(id: string, channels: readonly IptvChannel[]): Promise<void> {
  const began = performance.now();
  const isShown = () => iptvState().data[id]?.channels === channels;
  const index = await buildSearchIndexInSteps(channels, createPauses(), () => !isShown());
  if (!index || !isShown()) return;
  patchData(id, { index });
  diag('iptv', 'list-index', { ms: performance.now() - began, size: channels.length });
}

/** A list that wasn't saved is downloaded again at the next start. */
export const writeChannels = (id: string, channels: readonly IptvChannel[]): Promise<void> =>
  iptvFiles
    .writePieces(id, CHANNELS_FILE, channelsLines(id, channels))
    .catch((failure) => warn('the channel list was not saved', failure));

// Loading

/** Loads a list once, or waits for it. A failure that shows is not tried again here. */
export async function ensureLoaded(id: string): Promise<void> {
  if (!providerById(id)) return;
  if (!iptvState().lists[id]) setEntry('lists', id, loadLists(id));
  if ((iptvState().data[id] ?? EMPTY_DATA).status !== 'idle') return reading.get(id);
  patchData(id, { status: 'loading', error: null });
  await during(reading, id, readSaved(id));
}

async function readSaved(id: string): Promise<void> {
  const token = gate.begin(id);
  const began = performance.now();
  const isCurrent = () => gate.current(id, token) && !!providerById(id);
  // On a TV a long list takes seconds. Its first channels are drawn before the others are read.
  const list = await readChannels(iptvFiles.pieces(id, CHANNELS_FILE), id, (channels) => {
    if (isCurrent()) patchData(id, { channels });
    return wait(DRAWING_MS);
  });
  if (!isCurrent()) return;
  diag('iptv', 'list-read', { ms: performance.now() - began, size: list?.live.length ?? 0 });
  if (!list) return load(id);
  await prepareTables(list.live, createPauses());
  if (!isCurrent()) return;
  showChannels(id, list);
  void loadGuide(id, false);
  // A clock that was set back makes it old as well.
  if (Math.abs(Date.now() - list.savedAt) > LIST_MAX_AGE_MS) void load(id);
}

export const savedChannel = (id: string, channelId: string): Promise<IptvChannel | undefined> =>
  findSavedChannel(iptvFiles.pieces(id, CHANNELS_FILE), id, channelId);

const load = (id: string): Promise<void> => refreshing.get(id) ?? during(refreshing, id, download(id));

/** Downloads the list again, whatever there is. Never fails: the outcome shows in the provider's data. */
export async function refresh(id: string): Promise<void> {
  const refreshedAt = providerById(id)?.refreshedAt;
  // The one that was saved is read first: it stays where no new one comes. Without one, that brings the new one.
  if (refreshedAt) await ensureLoaded(id);
  if (providerById(id)?.refreshedAt === refreshedAt) await load(id);
}

const hasGroups = (channels: readonly IptvChannel[]) => channels.some(({ group }) => group);

async function download(id: string): Promise<void> {
  const token = gate.begin(id);
  const isCurrent = () => gate.current(id, token) && !!providerById(id);
  const provider = providerById(id);
  if (!provider) return;
  const isShown = iptvState().data[id]?.status === 'ready';
  patchData(id, isShown ? { refreshing: true, error: null } : { status: 'loading', error: null });
  try {
    const secrets = readSecrets(id);
    const { channels, isWhole, playlistGuideUrl } = await fetchChannels(provider, secrets);
    if (!isCurrent()) return;
    const { channels: shown } = iptvState().data[id] ?? EMPTY_DATA;
    const isLess = !isWhole || (hasGroups(shown) && !hasGroups(channels));
    if (shown.length && isLess && isMoment(provider.refreshedAt ?? 0)) throw new IptvError('http');
    await learnGuide(id, provider, secrets, playlistGuideUrl);
    const list = await prepareList(provider, channels);
    if (!isCurrent()) return;
    showChannels(id, list);
    await writeChannels(id, channels);
    if (!isCurrent()) return;
    updateRecord(id, {
      refreshedAt: Date.now(),
      channelCount: list.live.length,
      hasGuide: provider.kind === 'xtream' || !!(secrets.guideUrl || playlistGuideUrl),
    });
    void loadGuide(id, true);
  } catch (failure) {
    if (!isCurrent()) return;
    const { status, channels } = iptvState().data[id] ?? EMPTY_DATA;
    const error = iptvErrorText(failure);
    // Of a saved list that didn't come to its end nothing stays.
    if (status === 'ready' && channels.length) patchData(id, { error, refreshing: false });
    else patchData(id, { status: 'error', channels: [], error, refreshing: false });
  }
}

/** The playlist may name another guide than the last time. */
async function learnGuide(
  id: string,
  { kind }: IptvProvider,
  secrets: ProviderSecrets,
  playlistGuideUrl: string | undefined,
): Promise<void> {
  if (playlistGuideUrl === secrets.playlistGuideUrl) return;
  writeSecrets(id, { ...secrets, playlistGuideUrl });
  if (kind === 'm3u' && !secrets.guideUrl) await dropProgrammeIndex(id);
}

/** What a provider's running work brings doesn't count any more. */
export function resetList(id: string): void {
  gate.cancel(id);
  reading.delete(id);
  refreshing.delete(id);
}

export function resetLists(): void {
  gate.cancelAll();
  reading.clear();
  refreshing.clear();
}

/** Waits for whatever loads the list now. Empty when nothing could be loaded. */
export async function channelsWhenLoaded(id: string): Promise<readonly IptvChannel[]> {
  await ensureLoaded(id);
  for (;;) {
    const work = reading.get(id) ?? refreshing.get(id);
    if (!work) return iptvState().data[id]?.channels ?? [];
    await work;
  }
}

export async function ensureAllLoaded(): Promise<void> {
  for (const id of iptvState().providers.order) if (providerById(id)) await ensureLoaded(id);
}

/** Drops lists and guides unless something loads. Their files bring them back. */
export function releaseChannels(): boolean {
  const { data, guides, guideStatus } = iptvState();
  const isLoading = reading.size || refreshing.size || Object.values(guideStatus).includes('loading');
  if (isLoading || (!Object.keys(data).length && !Object.keys(guides).length)) return false;
  setIptvState({
    data: dictionary(),
    guides: dictionary(),
    guideNames: dictionary(),
    guideStatus: dictionary(),
  });
  return true;
}
