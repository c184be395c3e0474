import { isNum, isObject } from '@/basics/guards';
import {
  ALL_PROVIDERS,
  CHANNELS_SCHEMA_VERSION,
  type ChannelLists,
  type ChannelSnap,
  type ChannelsFile,
  dictionary,
  EMPTY_LISTS,
  EMPTY_PROVIDERS,
  GUIDE_SCHEMA_VERSION,
  type GuideNames,
  type IptvChannel,
  type IptvGuide,
  type IptvProvider,
  LISTS_SCHEMA_VERSION,
  PROVIDERS_SCHEMA_VERSION,
  type Programme,
  type ProviderSnapshot,
} from './records';

// Whatever was stored, or came from another device, becomes a valid record: what is damaged is left out.

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : null);
const isText = (value: unknown): value is string => typeof value === 'string';

export const kindName = (kind: IptvProvider['kind']): string => (kind === 'xtream' ? 'Xtream' : 'Playlist');

export function providerFrom(id: string, stored: unknown): IptvProvider | null {
  if (!isObject(stored)) return null;
  const { kind, sharedBy } = stored;
  if (kind !== 'xtream' && kind !== 'm3u') return null;
  const server = kind === 'xtream' ? textOf(stored.server) : null;
  if (kind === 'xtream' && !server) return null;
  const sharer = isObject(sharedBy) && textOf(sharedBy.userId);
  return {
    id,
    kind,
    name: textOf(stored.name) ?? kindName(kind),
    server,
    userAgent: textOf(stored.userAgent),
    hasGuide: kind === 'xtream' || stored.hasGuide === true,
    createdAt: isNum(stored.createdAt) ? stored.createdAt : 0,
    updatedAt: isNum(stored.updatedAt) ? stored.updatedAt : 0,
    refreshedAt: isNum(stored.refreshedAt) ? stored.refreshedAt : null,
    channelCount: isNum(stored.channelCount) ? stored.channelCount : 0,
    ...(sharer && {
      sharedBy: { userId: sharer, name: textOf((sharedBy as { name?: unknown }).name) ?? 'an admin' },
    }),
  };
}

export function migrateProviders(stored: unknown): ProviderSnapshot {
  if (!isObject(stored) || !isObject(stored.providers)) return EMPTY_PROVIDERS;
  const providers = dictionary<IptvProvider>();
  for (const [id, value] of Object.entries(stored.providers)) {
    const provider = providerFrom(id, value);
    if (provider) providers[id] = provider;
  }
  const listed = Array.isArray(stored.order) ? stored.order.filter((id) => isText(id) && providers[id]) : [];
  const { startWith } = stored;
  return {
    schemaVersion: PROVIDERS_SCHEMA_VERSION,
    providers,
    order: [...new Set<string>([...listed, ...Object.keys(providers)])],
    startWith: isText(startWith) && (startWith === ALL_PROVIDERS || providers[startWith]) ? startWith : null,
  };
}

export function snapFrom(id: string, stored: unknown): ChannelSnap | null {
  if (!isObject(stored) || !isText(stored.name)) return null;
  const { name, number, streamId } = stored;
  const logo = textOf(stored.logo);
  const epgId = textOf(stored.epgId);
  return {
    id,
    name,
    group: textOf(stored.group) ?? '',
    ...(logo && { logo }),
    ...(isNum(number) && { number }),
    ...(epgId && { epgId }),
    ...(isNum(streamId) && { streamId }),
  };
}

export function migrateLists(stored: unknown): ChannelLists {
  if (!isObject(stored)) return EMPTY_LISTS;
  const favourites = Array.isArray(stored.favourites) ? [...new Set(stored.favourites.filter(isText))] : [];
  const recents = Array.isArray(stored.recents)
    ? stored.recents.flatMap((recent) =>
        isObject(recent) && isText(recent.id) && isNum(recent.at) ? { id: recent.id, at: recent.at } : [],
      )
    : [];
  const listed = new Set([...favourites, ...recents.map(({ id }) => id)]);
  const snaps = dictionary<ChannelSnap>();
  for (const [id, value] of Object.entries(isObject(stored.snaps) ? stored.snaps : {})) {
    const snap = listed.has(id) && snapFrom(id, value);
    if (snap) snaps[id] = snap;
  }
  return { schemaVersion: LISTS_SCHEMA_VERSION, favourites, recents, snaps };
}

/** Written by this version of the app or an older one. */
const isReadable = ({ schemaVersion }: Record<string, unknown>, newest: number) =>
  typeof schemaVersion === 'number' && schemaVersion <= newest;

export function migrateChannelsFile(stored: unknown, providerId: string): ChannelsFile | null {
  if (!isObject(stored) || stored.providerId !== providerId || !Array.isArray(stored.channels)) return null;
  if (!isReadable(stored, CHANNELS_SCHEMA_VERSION)) return null;
  const channels: IptvChannel[] = [];
  for (const channel of stored.channels) {
    if (!isObject(channel) || !isText(channel.id) || !isText(channel.name)) continue;
    // Most are as they should be, and there may be 200,000 of them.
    channels.push((isText(channel.group) ? channel : { ...channel, group: '' }) as IptvChannel);
  }
  return {
    schemaVersion: CHANNELS_SCHEMA_VERSION,
    providerId,
    savedAt: isNum(stored.savedAt) ? stored.savedAt : 0,
    channels,
  };
}

export function migrateGuide(stored: unknown): IptvGuide | null {
  if (!isObject(stored) || !isObject(stored.channels)) return null;
  if (!isReadable(stored, GUIDE_SCHEMA_VERSION)) return null;
  const channels = dictionary<Programme[]>();
  for (const [id, programmes] of Object.entries(stored.channels))
    if (Array.isArray(programmes))
      channels[id] = programmes.flatMap((programme) => {
        if (!isObject(programme)) return [];
        const { start, stop, title, description } = programme;
        if (typeof start !== 'number' || typeof stop !== 'number' || !isText(title)) return [];
        return { start, stop, title, ...(isText(description) && { description }) };
      });
  const { from, to } = stored;
  return {
    schemaVersion: GUIDE_SCHEMA_VERSION,
    from: isNum(from) ? from : 0,
    to: isNum(to) ? to : 0,
    channels,
  };
}

export function migrateGuideNames(stored: unknown): GuideNames {
  const names = dictionary<string>();
  for (const [name, id] of Object.entries(isObject(stored) ? stored : {})) if (isText(id)) names[name] = id;
  return names;
}
