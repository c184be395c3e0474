import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isAudioItem } from '@/api/itemTypes';

/** What a playlist holds. The server keeps songs and videos apart. */
export type PlaylistMedia = 'Audio' | 'Video';

const MAX_RECENT = 5;
const KEPT_RECENT = 20;
const MAX_NAME = 200;

/** The first item decides. */
export function playlistMediaFor([first]: readonly BaseItemDto[]): PlaylistMedia {
  if (!first) return 'Audio';
  if (first.Type === 'Playlist') return first.MediaType === 'Video' ? 'Video' : 'Audio';
  return isAudioItem(first) ? 'Audio' : 'Video';
}

/** The server takes none of these, and yet answers that it did. */
const NOT_IN_PLAYLISTS: readonly (string | undefined)[] = [
  'Person',
  'CollectionFolder',
  'UserView',
  'Folder',
  'Genre',
  'Studio',
  'Photo',
  'PhotoAlbum',
  'Book',
];

export const canAddToPlaylist = ({ Id, Type }: BaseItemDto): boolean =>
  !!Id && !NOT_IN_PLAYLISTS.includes(Type);

/** A list whose size isn't known counts as filled. */
export const isEmptyPlaylist = ({ Type, ChildCount }: BaseItemDto): boolean =>
  Type === 'Playlist' && ChildCount === 0;

export const fits = ({ MediaType }: BaseItemDto, media: PlaylistMedia): boolean =>
  !MediaType || MediaType === 'Unknown' || MediaType === media;

/** The playlists used last, and all others by name. */
export function sheetOrder(
  playlists: readonly BaseItemDto[],
  recentIds: readonly string[],
): { recent: BaseItemDto[]; all: BaseItemDto[] } {
  const recent = recentIds.flatMap((id) => playlists.find(({ Id }) => Id === id) ?? []).slice(0, MAX_RECENT);
  // Made here and not at the start, which it would hold up.
  const byName = new Intl.Collator(undefined, { sensitivity: 'base' });
  const all = playlists
    .filter((playlist) => !recent.includes(playlist))
    .sort((a, b) => byName.compare(a.Name ?? '', b.Name ?? ''));
  return { recent, all };
}

export const touchRecent = (ids: readonly string[], id: string): string[] =>
  [id, ...ids.filter((other) => other !== id)].slice(0, KEPT_RECENT);

/** A key for each entry, which it keeps when it moves. */
export function entryKeys(entries: readonly BaseItemDto[]): string[] {
  const seen = new Map<string, number>();
  return entries.map(({ PlaylistItemId, Id }, at) => {
    const base = PlaylistItemId || Id || `index-${at}`;
    const before = seen.get(base) ?? 0;
    seen.set(base, before + 1);
    return `${base}#${before}`;
  });
}

export function moveEntry<T>(list: readonly T[], from: number, to: number): T[] {
  const next = [...list];
  if (from < 0 || from >= list.length) return next;
  next.splice(Math.max(0, Math.min(to, list.length - 1)), 0, ...next.splice(from, 1));
  return next;
}

export const removeEntries = (list: readonly BaseItemDto[], entryIds: readonly string[]): BaseItemDto[] =>
  list.filter(({ PlaylistItemId }) => !PlaylistItemId || !entryIds.includes(PlaylistItemId));

export function playlistName(text: string, fallback = 'New playlist'): string {
  const name = text.replace(/\s+/g, ' ').trim() || fallback;
  // Never half a character.
  return name.slice(0, MAX_NAME).replace(/[\uD800-\uDBFF]$/, '');
}

/** What to put back after a failure: nothing once the list has gone on. */
export const rollbackTo = <T>(current: T, written: T, previous: T): T | undefined =>
  current === written ? previous : undefined;

/** An entry as a line of a shared list. */
function shareLine(item: BaseItemDto): string | null {
  const name = item.Name?.trim();
  if (!name) return null;
  const after = (who: string | null | undefined) => (who?.trim() ? `${who.trim()} - ${name}` : name);
  if (item.Type === 'Episode') return after(item.SeriesName);
  if (item.MediaType === 'Audio' || item.Type === 'Audio')
    return after(item.Artists?.filter(Boolean).join(', ') || item.AlbumArtist);
  return item.ProductionYear ? `${name} (${item.ProductionYear})` : name;
}

export function playlistShareText(name: string | null | undefined, entries: readonly BaseItemDto[]): string {
  const title = name?.trim() || 'Playlist';
  const lines = entries.flatMap((entry) => shareLine(entry) ?? []);
  return lines.length ? `${title}\n\n${lines.join('\n')}` : title;
}
