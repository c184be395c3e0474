import { randomId } from '@/accounts/identity';
import { requireScope } from './binding';
import { listsOf, prepareList, resetList, showChannels, writeChannels } from './channels';
import { IptvError } from './errors';
import { fetchChannels } from './fetchChannels';
import { iptvFiles } from './files';
import { fromInput, type IptvProviderForm } from './form';
import { guideOwner, loadGuide } from './guides';
import { moveInOrder, uniqueProviderName } from './merged';
import { EMPTY_GUIDE } from './nowNext';
import { dropProgrammeIndex } from './programmes/ledger';
import { saveSnapshot, setActiveProvider } from './providerSet';
import { ALL_PROVIDERS, dictionary, type IptvProvider, type ProviderSecrets, without } from './records';
import { readSecrets, removeSecrets, writeSecrets } from './secrets';
import { iptvState, providerById, removeLists, setEntry, setIptvState } from './store';
import { dropCatalogue } from './vod/cacheFiles';
import { removeVodData } from './vod/store';

/** Where the programmes of a provider come from. */
const guideSourceOf = (
  { kind, server }: IptvProvider,
  { username, password, guideUrl, playlistGuideUrl }: ProviderSecrets,
): string =>
  JSON.stringify(kind === 'xtream' ? [server, username, password] : [guideUrl || playlistGuideUrl]);

/** Adds a provider or changes one. Nothing is stored before its list has come. */
export async function saveProvider(form: IptvProviderForm, knownId?: string | null): Promise<string> {
  const account = requireScope();
  const existing = knownId ? providerById(knownId) : null;
  if (existing?.sharedBy) throw new IptvError('denied');
  const id = existing?.id ?? randomId();
  const stored = existing ? readSecrets(id) : {};
  const { provider, secrets } = fromInput(form, { id, createdAt: existing?.createdAt ?? Date.now() }, stored);
  const { channels, playlistGuideUrl } = await fetchChannels(provider, secrets);
  const list = await prepareList(provider, channels);
  const now = requireScope();
  if (now.serverId !== account.serverId || now.userId !== account.userId)
    throw new Error('The account was changed.');
  if (existing && !providerById(id)) throw new Error('The provider was removed.');

  // From here on nothing is waited for until all is in place: no change of user can come in between.
  const kept = { ...secrets, playlistGuideUrl };
  writeSecrets(id, kept);
  const { providers, order } = iptvState().providers;
  const others = order.flatMap((other) => (other === id ? [] : (providers[other]?.name ?? [])));
  const record = {
    ...provider,
    name: uniqueProviderName(provider.name, others),
    refreshedAt: Date.now(),
    channelCount: list.live.length,
    hasGuide: provider.kind === 'xtream' || !!(kept.guideUrl || playlistGuideUrl),
  };
  try {
    saveSnapshot({
      providers: dictionary(providers, { [id]: record }),
      order: order.includes(id) ? order : [...order, id],
    });
  } catch (failure) {
    // The device is full: all stays as it was.
    if (existing) writeSecrets(id, stored);
    else removeSecrets(id);
    throw failure;
  }
  resetList(id);
  const isSameGuide = !existing || guideSourceOf(existing, stored) === guideSourceOf(provider, kept);
  const dropped = isSameGuide ? null : Promise.all([dropProgrammeIndex(id), dropCatalogue(id)]);
  setEntry('lists', id, listsOf(id));
  showChannels(id, list);
  guideOwner.reset(id);
  setEntry('guides', id, EMPTY_GUIDE);
  setEntry('guideStatus', id, 'idle');
  setActiveProvider(id);
  await Promise.all([dropped, writeChannels(id, channels)]);
  void loadGuide(id, true);
  return id;
}

let tellGone = (_id: string): void => {};

/** For what floors above keep of a provider: it goes with it. */
export const whenProviderGoes = (forget: (id: string) => void): void => {
  tellGone = forget;
};

/** Removes a provider with all that the device keeps of it. */
export async function removeProvider(id: string): Promise<void> {
  requireScope();
  const { providers, order } = iptvState().providers;
  const left = order.filter((other) => other !== id);
  saveSnapshot({ providers: without(providers, id), order: left });
  removeSecrets(id);
  removeLists(id);
  removeVodData(id);
  tellGone(id);
  guideOwner.reset(id);
  resetList(id);
  const { data, guides, guideNames, guideStatus, lists, searches, activeId } = iptvState();
  setIptvState({
    data: without(data, id),
    guides: without(guides, id),
    guideNames: without(guideNames, id),
    guideStatus: without(guideStatus, id),
    lists: without(lists, id),
    searches: without(searches, id),
  });
  if (activeId === id || (activeId === ALL_PROVIDERS && left.length < 2)) setActiveProvider(left[0] ?? null);
  await Promise.all([dropProgrammeIndex(id), iptvFiles.remove(id)]);
}

export function moveProvider(id: string, step: number): void {
  requireScope();
  const { order } = iptvState().providers;
  const moved = moveInOrder(order, id, step);
  if (moved !== order) saveSnapshot({ order: moved });
}

/** What Live TV opens with: a provider, "*all", or null for whatever was used last. */
export function setStartWith(startWith: string | null): void {
  requireScope();
  saveSnapshot({ startWith });
}
