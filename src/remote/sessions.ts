import type { BaseItemDto, MediaType, SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { normalizeId } from '@/accounts/addresses';
import { MUSIC_TYPES, SONG_TYPES } from '@/api/itemTypes';

// Which players can be controlled, and what is said of them.

const TV_LIKE = /\b(tv|roku|kodi|fire ?tv|shield|chromecast|apple ?tv|tizen|webos)\b/i;
const NOBODY = /^0*$/;

/** The server lets some accounts command everybody's players, but this app obeys its own account only. */
export function obeys({ Client, UserId }: SessionInfoDto, userId: string): boolean {
  const owner = normalizeId(UserId ?? '');
  return Client !== 'Quorvane' || NOBODY.test(owner) || owner === normalizeId(userId);
}

const activeAt = ({ LastActivityDate }: SessionInfoDto): number => Date.parse(LastActivityDate ?? '') || 0;

/** Those that play come first, then those that were used last. */
export const controllableSessions = (
  sessions: readonly SessionInfoDto[],
  ownDeviceId: string,
  userId: string,
): SessionInfoDto[] =>
  sessions
    .filter(({ Id, SupportsRemoteControl }) => Id && SupportsRemoteControl === true)
    .filter((session) => (!ownDeviceId || session.DeviceId !== ownDeviceId) && obeys(session, userId))
    .sort((a, b) => Number(!!b.NowPlayingItem) - Number(!!a.NowPlayingItem) || activeAt(b) - activeAt(a));

export function mediaTypeOf({ MediaType, Type }: BaseItemDto): MediaType {
  if (MediaType === 'Audio' || MediaType === 'Video') return MediaType;
  return SONG_TYPES.includes(Type) || MUSIC_TYPES.includes(Type) ? 'Audio' : 'Video';
}

/** Those that can play the item. Who doesn't say what it plays is asked for anything. */
export const sessionsFor = (sessions: readonly SessionInfoDto[], item: BaseItemDto): SessionInfoDto[] =>
  sessions.filter(({ PlayableMediaTypes: plays }) => !plays?.length || plays.includes(mediaTypeOf(item)));

export const sessionName = ({ DeviceName, Client }: SessionInfoDto): string =>
  DeviceName?.trim() || Client?.trim() || 'Unknown device';

/** Of this app's own devices only TVs are controlled, and many go by a name such as "AFTMM". */
export const deviceKind = ({ DeviceName, Client }: SessionInfoDto): 'tv' | 'device' =>
  Client === 'Quorvane' || TV_LIKE.test(`${DeviceName ?? ''} ${Client ?? ''}`) ? 'tv' : 'device';

function nowPlayingLine({ NowPlayingItem: item, PlayState }: SessionInfoDto): string {
  if (!item) return 'Nothing playing';
  const isOfSeries = item.Type === 'Episode' && item.SeriesName;
  const title = isOfSeries ? `${item.SeriesName}: ${item.Name ?? ''}` : item.Name || 'Unknown item';
  return `${PlayState?.IsPaused === true ? 'Paused' : 'Playing'} ${title}`;
}

export function sessionDetail(session: SessionInfoDto): string {
  const client = session.Client?.trim();
  const line = nowPlayingLine(session);
  return client && client !== sessionName(session) ? `${client} · ${line}` : line;
}
