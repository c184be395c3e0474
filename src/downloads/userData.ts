import type { BaseItemDto, UserItemDataDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { DownloadRecord } from './records';
import { downloadsState, putRecords } from './store';

// Marks and places of saved titles, as they were last heard of: without the server nobody else knows them.

const KEPT = ['Played', 'PlaybackPositionTicks', 'IsFavorite'] as const;

type Known = { Id?: string; UserData?: Partial<UserItemDataDto> | null };

const isSavedBy = ({ userId }: DownloadRecord, viewer: string | undefined) => !userId || userId === viewer;

/** As that user sees it. */
export const itemFor = (record: DownloadRecord, viewer: string | undefined): BaseItemDto =>
  isSavedBy(record, viewer)
    ? record.item
    : { ...record.item, UserData: viewer ? record.others?.[viewer] : undefined };

export function keepUserData(userId: string, items: readonly Known[]): void {
  const { records } = downloadsState();
  const changed = items.flatMap(({ Id = '', UserData }) => {
    const record = records[Id];
    if (!UserData || !record) return [];
    const { UserData: known } = itemFor(record, userId);
    const news = KEPT.filter(
      (it) => UserData[it] !== undefined && (UserData[it] || 0) !== (known?.[it] || 0),
    );
    if (!news.length) return [];
    const kept = { Key: '', ItemId: Id, ...known };
    for (const it of news) Object.assign(kept, { [it]: UserData[it] });
    if (news.includes('PlaybackPositionTicks')) kept.PlayedPercentage = UserData.PlayedPercentage;
    return isSavedBy(record, userId)
      ? { ...record, item: { ...record.item, UserData: kept } }
      : { ...record, others: { ...record.others, [userId]: kept } };
  });
  putRecords(changed, false);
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
