import type { BaseItemDto, UserItemDataDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { DownloadRecord } from './records';
import { downloadsState, putCollection, putRecords } from './store';

// Marks and places of what is saved, as they were last heard of: without the server nobody else knows them.

/** A title, or what was saved as a whole. */
type Saved = Pick<DownloadRecord, 'userId' | 'item' | 'others'>;
type Known = { Id?: string; UserData?: Partial<UserItemDataDto> | null };

const KEPT = ['Played', 'PlaybackPositionTicks', 'IsFavorite'] as const;
/** Songs are many, and have no place that could be older than the server's. */
export const keptOf = ({ Type }: BaseItemDto) =>
  Type === 'Audio' ? KEPT : ([...KEPT, 'LastPlayedDate'] as const);

const isSavedBy = ({ userId }: Saved, viewer: string | undefined) => !userId || userId === viewer;

/** As that user sees it. */
export const itemFor = (saved: Saved, viewer: string | undefined): BaseItemDto =>
  isSavedBy(saved, viewer)
    ? saved.item
    : { ...saved.item, UserData: viewer ? saved.others?.[viewer] : undefined };

/** Nothing where all of it was known. */
function withNews<T extends Saved>(saved: T | undefined, userId: string, { Id = '', UserData }: Known): T[] {
  if (!UserData || !saved) return [];
  const { UserData: known } = itemFor(saved, userId);
  const news = keptOf(saved.item).filter(
    (it) => UserData[it] !== undefined && (UserData[it] || 0) !== (known?.[it] || 0),
  );
  if (!news.length) return [];
  const kept = { Key: '', ItemId: Id, ...known };
  for (const it of news) Object.assign(kept, { [it]: UserData[it] });
  if (news.includes('PlaybackPositionTicks')) kept.PlayedPercentage = UserData.PlayedPercentage;
  return isSavedBy(saved, userId)
    ? [{ ...saved, item: { ...saved.item, UserData: kept } }]
    : [{ ...saved, others: { ...saved.others, [userId]: kept } }];
}

export function keepUserData(userId: string, items: readonly Known[]): void {
  const { records, collections } = downloadsState();
  putRecords(
    items.flatMap((it) => withNews(records[it.Id ?? ''], userId, it)),
    false,
  );
  for (const it of items)
    for (const changed of withNews(collections[it.Id ?? ''], userId, it)) putCollection(changed, false);
}

/** `id`: of a title, or of what it belongs to. */
export function keepPlayed(userId: string, id: string, Played: boolean): void {
  const isMeant = ({ Id, SeriesId, SeasonId, AlbumId }: BaseItemDto) =>
    [Id, SeriesId, SeasonId, AlbumId].includes(id);
  const titles = Object.values(downloadsState().records).filter(({ item }) => isMeant(item));
  const UserData = { Played, PlaybackPositionTicks: 0 };
  keepUserData(
    userId,
    titles.map(({ itemId }) => ({ Id: itemId, UserData })),
  );
}
