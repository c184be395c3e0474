import { useIsFocused } from 'expo-router';
import { useRef, useState } from 'react';
import {
  browseEntries,
  mergedBrowseEntries,
  mergedDefaultGroup,
  PROVIDERS_ENTRY,
  resolveGroup,
} from '@/iptv/browseColumn';
import { useChannels, useChannelView, useProviders } from '@/iptv/hooks';
import { iptv } from '@/iptv/iptv';
import { RECENTS_GROUP } from '@/iptv/lists';
import { asProviderChannel, type ProviderChannel, providerChannelKey } from '@/iptv/merged';
import { useMergedGuides, useMergedLists, useMergedSearch, useProgrammeSearch } from '@/iptv/mergedHooks';
import { type ProgrammeHit, programmePlayList } from '@/iptv/programmes/search';
import { ALL_PROVIDERS, type IptvChannel } from '@/iptv/records';
import { useVodKinds } from '@/iptv/vod/hooks';
import { type PlayerState, usePlayerStore } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { useTvRemote } from '@/tvfocus/remote';
import { toast } from '@/ui/toast';
import { focusChannel } from './focusedChannel';
import { playChannel, playMerged } from './playing';
import type { Searching } from './searching';
import { LIVE_TV_SECTIONS } from './sections';

/** A channel of the one provider that shows, or one that tells its provider. */
export type ListItem = IptvChannel | ProviderChannel;

export const itemKey = (item: ListItem): string => ('key' in item ? item.key : item.id);

const NONE: readonly ListItem[] = [];

const rows = new WeakMap<IptvChannel, ProviderChannel>();

/** A channel always gives the same row, so that only what changed is drawn. */
function rowOf(providerId: string, item: ListItem): ProviderChannel {
  if ('key' in item) return item;
  const known = rows.get(item);
  if (known?.providerId === providerId) return known;
  const row = asProviderChannel(providerId, item);
  rows.set(item, row);
  return row;
}

function playingKey({ now }: PlayerState): string | null {
  if (!now?.live) return null;
  const { channels, index, source } = now.live;
  const id = channels[index]?.id;
  if (!id) return null;
  return source.providerId === ALL_PROVIDERS ? id : providerChannelKey(source.providerId, id);
}

/** What Live TV shows of `view`, a provider or "*all", and what can be done with it. */
export function useBrowsing(view: string, { isOn: isSearching, query, leave }: Searching) {
  const providers = useProviders();
  const isMerged = view === ALL_PROVIDERS;
  const providerId = isMerged ? '' : view;
  const data = useChannels(providerId);
  const { groups } = useChannelView(providerId, '', '');
  const { favourites, recents } = useMergedLists(isMerged);
  const kinds = useVodKinds(providerId);
  const sections = LIVE_TV_SECTIONS.filter(({ kind }) => kinds[kind]);

  const isRead = data.status === 'ready' || data.status === 'error';
  // What stands below the groups waits for them: they would come between it and the focus on its way down.
  const entries = isMerged
    ? mergedBrowseEntries(favourites.length, recents.length, [])
    : browseEntries(groups, sections).filter(({ key }) => isRead || key !== PROVIDERS_ENTRY);

  const [chosen, setChosen] = useState<{ view: string; group: string } | null>(null);
  const wanted = chosen?.view === view ? chosen.group : null;
  const group = isMerged
    ? mergedDefaultGroup(favourites.length, recents.length, wanted ?? '')
    : resolveGroup(groups, wanted);

  const chooseGroup = (key: string) => {
    leave();
    setChosen({ view, group: key });
  };
  const toggleFavourite = (row: ProviderChannel) => {
    // The group stays, also when it was only shown because it had favourites, or because there were none.
    setChosen((old) => (old?.view === view ? old : { view, group }));
    const { name } = row.channel;
    if (iptv.toggleFavourite(row.providerId, row.channel))
      toast(`${name} is in Favourites`, { icon: 'heart.fill' });
    else toast(`${name} is no longer in Favourites`, { icon: 'heart' });
  };
  const lastRow = useRef<ProviderChannel | null>(null);
  const focusRow = (row: ProviderChannel) => {
    lastRow.current = row;
    if (isTV) focusChannel(view, row);
  };
  useTvRemote(useIsFocused(), ({ eventType, eventKeyAction }) => {
    if (eventType === 'menu' && eventKeyAction !== KEY_DOWN && lastRow.current)
      toggleFavourite(lastRow.current);
  });

  const { channels, searchReady } = useChannelView(providerId, group, query);
  const { results, loading } = useMergedSearch(isMerged && isSearching, query);
  const programmes = useProgrammeSearch(isSearching ? view : null, query);
  const playing = usePlayerStore(playingKey);

  const merged = isSearching ? results : group === RECENTS_GROUP ? recents : favourites;
  useMergedGuides(isMerged ? merged : []);
  const found: readonly ListItem[] = isMerged ? merged : channels;
  const items = isSearching && !query ? NONE : found;
  const remember = () => {
    if (isSearching && query) iptv.rememberSearch(view, query);
  };
  const play = (row: ProviderChannel) => {
    remember();
    if (isMerged) playMerged(items as ProviderChannel[], row);
    else playChannel(providerId, items as IptvChannel[], row.channel);
  };
  const playProgramme = (hit: ProgrammeHit, channel: IptvChannel) => {
    remember();
    const carriers = hit.channels.map((one) => asProviderChannel(hit.providerId, one));
    const isMain = channel === hit.channels[0];
    playMerged(isMain ? programmePlayList(programmes) : carriers, asProviderChannel(hit.providerId, channel));
  };

  /** Only the channels in sight are asked what is on. */
  const noteSeen = (seen: readonly ListItem[]) => {
    const byProvider = new Map<string, ProviderChannel['channel'][]>();
    for (const item of seen) {
      const row = rowOf(providerId, item);
      const list = byProvider.get(row.providerId);
      if (list) list.push(row.channel);
      else byProvider.set(row.providerId, [row.channel]);
    }
    for (const [id, list] of byProvider) iptv.requestNowNext(id, list);
  };

  return {
    view,
    isMerged,
    providerId,
    providers,
    nameOf: (id: string) => providers.find((provider) => provider.id === id)?.name,
    data,
    sections,
    entries,
    group,
    chooseGroup,
    chooseView(id: string) {
      leave();
      iptv.setActive(id);
    },
    items,
    rowOf: (item: ListItem) => rowOf(providerId, item),
    isNumbered: isMerged
      ? items.some((item) => rowOf(providerId, item).channel.number !== undefined)
      : data.channels.some(({ number }) => number !== undefined),
    programmes,
    /** Not all that is searched is there yet. */
    isSearchLoading: isMerged ? loading : !searchReady,
    playingKey: playing,
    play,
    playProgramme,
    toggleFavourite,
    focusRow,
    noteSeen,
  };
}

const KEY_DOWN = 0;

export type Browsing = ReturnType<typeof useBrowsing>;
