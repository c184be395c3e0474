import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { errorText, offlineError } from '@/accounts/errors';
import { isOffline } from '@/net/reachability';
import type { PlayContext } from '@/playback/context';
import { joined } from '@/ui/format';
import { pictureForOthers } from '@/ui/imageRules';

// What the system's now-playing notice shows

export function subtitleLine(item: BaseItemDto): string | null {
  if (item.Type !== 'Episode') return item.ProductionYear ? String(item.ProductionYear) : null;
  const { SeriesName, ParentIndexNumber: season, IndexNumber: episode } = item;
  const number = season != null && episode != null && `S${season} E${episode}`;
  return joined(SeriesName, number) || null;
}

const ARTWORK = { width: 640, height: 360 };

export const artworkUrl = (item: BaseItemDto, { server, scope }: PlayContext): string | null =>
  pictureForOthers(item, 'landscape', ARTWORK, { baseUrl: server.baseUrl, serverId: scope.serverId });

const FAILED = 'The video could not be played.';

/** Why a title did not load, unless that tells an address, which can hold the token. */
export function loadErrorText(failure: unknown): string {
  const text = errorText(failure);
  return text && !/https?:|\/\//i.test(text) ? text : FAILED;
}

/** Why a stream broke. What the player itself says of it is for the log only. */
export const streamErrorText = (): string => (isOffline() ? errorText(offlineError()) : FAILED);
