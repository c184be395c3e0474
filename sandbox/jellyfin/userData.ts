import type { UserItemDataDto } from '@jellyfin/sdk/lib/generated-client/models';
import { dateText } from './ids';
import type { Library } from './library';
import { type Item, MINUTE, TICKS, type User, type UserData } from './model';

const NOTHING: UserData = { position: 0, playCount: 0, favorite: false, played: false };

/** What each user did with each item. */
export class UserDataBook {
  #users = new Map<string, Map<string, UserData>>();
  #listed = new Set<string>();

  of(userId: string, itemId: string): Readonly<UserData> {
    return this.#users.get(userId)?.get(itemId) ?? NOTHING;
  }

  change(userId: string, itemId: string, change: Partial<UserData>): Readonly<UserData> {
    let items = this.#users.get(userId);
    if (!items) {
      items = new Map();
      this.#users.set(userId, items);
    }
    const next = { ...(items.get(itemId) ?? NOTHING), ...change };
    items.set(itemId, next);
    this.#listed.delete(`${userId} ${itemId}`);
    return next;
  }

  /** Lists of artists are made without their hearts, and what such a list said is remembered until the next change. */
  listArtist(userId: string, itemId: string): void {
    this.#listed.add(`${userId} ${itemId}`);
  }
  /** What the server answers, whatever it knows. */
  shown(userId: string, itemId: string): Readonly<UserData> {
    const data = this.of(userId, itemId);
    return this.#listed.has(`${userId} ${itemId}`) ? { ...data, favorite: false } : data;
  }

  /** Every item that the user has touched. */
  touched(userId: string): ReadonlyMap<string, UserData> {
    return this.#users.get(userId) ?? new Map();
  }
}

/** Folders that show how much of them is unplayed; albums, artists and libraries never do. */
const countsUnplayed = (item: Item) =>
  ['Series', 'Season', 'BoxSet', 'Folder'].includes(item.type) ||
  (item.type === 'Playlist' && item.mediaType === 'Video');

export const userDataDto = (
  book: UserDataBook,
  library: Library,
  user: User,
  item: Item,
  withCounts = false,
): UserItemDataDto => {
  const data = book.shown(user.id, item.id);
  const dto: UserItemDataDto = {
    PlaybackPositionTicks: data.position,
    PlayCount: data.playCount,
    IsFavorite: data.favorite,
    Played: data.played,
    Key: Object.values(item.providers ?? {})[0] ?? `${item.id.slice(0, 8)}-${item.id.slice(8)}`,
    ItemId: item.id,
    LastPlayedDate: data.lastPlayed === undefined ? undefined : dateText(data.lastPlayed),
  };
  if (item.folder) {
    if (!countsUnplayed(item)) return { ...dto, Played: false };
    const leaves = library.playable(item);
    const unplayed = leaves.filter((leaf) => !book.of(user.id, leaf.id).played).length;
    dto.UnplayedItemCount = unplayed;
    dto.Played = unplayed === 0;
    if (withCounts && leaves.length) dto.PlayedPercentage = (1 - unplayed / leaves.length) * 100;
  } else if (data.position > 0 && item.runTicks) {
    dto.PlayedPercentage = (data.position / item.runTicks) * 100;
  }
  return dto;
};

/** What the server makes of a reported position. */
export const afterPosition = (item: Item, position: number): Partial<UserData> => {
  const length = item.runTicks ?? 0;
  const finished = { played: true, position: 0 };
  if (!length) return finished;
  if (item.type === 'AudioBook') {
    if (position < 5 * MINUTE) return { position: 0 };
    return length - position < 5 * MINUTE ? finished : { position };
  }
  if (item.type === 'Audio') return { position: 0 };
  const share = position / length;
  if (share < 0.05) return { position: 0 };
  if (share > 0.9 || position >= length - TICKS || length < 300 * TICKS) return finished;
  return { position };
};
