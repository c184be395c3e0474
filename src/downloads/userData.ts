import type { BaseItemDto, UserItemDataDto } from '@jellyfin/sdk/lib/generated-client/models';
import { downloadsState, putRecords } from './store';

// Marks and places of saved titles, as they were last heard of: without the server nobody else knows them.

const KEPT = ['Played', 'PlaybackPositionTicks', 'IsFavorite'] as const;

type Known = { Id?: string; UserData?: Partial<UserItemDataDto> | null };

/** Of titles that another user saved, nothing. */
export function keepUserData(userId: string, items: readonly Known[]): void {
  const { records } = downloadsState();
  const changed = items.flatMap(({ Id = '', UserData }) => {
    const record = records[Id];
    if (!UserData || record?.userId !== userId) return [];
    const { item } = record;
    const news = KEPT.filter((it) => UserData[it] !== undefined && UserData[it] !== item.UserData?.[it]);
    if (!news.length) return [];
    const kept = { Key: '', ItemId: Id, ...item.UserData };
    for (const it of news) Object.assign(kept, { [it]: UserData[it] });
    if (news.includes('PlaybackPositionTicks')) kept.PlayedPercentage = UserData.PlayedPercentage;
    return { ...record, item: { ...item, UserData: kept } };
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
