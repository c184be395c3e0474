import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId, type Query } from '@/accounts/client';
import { fetchItems, ITEM_FIELDS, LIST_OPTIONS, LONG_LIST } from './lists';
import { getAudioTracks } from './songs';

const DETAILS = { ...LIST_OPTIONS, fields: [...ITEM_FIELDS, 'MediaSources', 'Chapters', 'Overview'] };

/** What there is to download in a container. Episodes without a file stay out. */
export function getDownloadChildren(
  api: ApiClient,
  userId: string,
  container: BaseItemDto,
): Promise<BaseItemDto[]> {
  const { Id = '', Type, SeriesId, ParentId } = container;
  const list = (path: string, query: Query = {}) =>
    fetchItems(api, path, { userId, ...query, ...DETAILS }, LONG_LIST);
  switch (Type) {
    case 'Playlist':
      return list(`/Playlists/${pathId(Id)}/Items`);
    case 'Season':
      return list(`/Shows/${pathId(SeriesId || ParentId || '')}/Episodes`, {
        seasonId: Id,
        isMissing: false,
      });
    case 'Series':
      return list(`/Shows/${pathId(Id)}/Episodes`, { isMissing: false });
    case 'BoxSet':
    case 'Folder':
      return list('/Items', {
        parentId: Id,
        recursive: true,
        mediaTypes: ['Video', 'Audio'],
        isMissing: false,
      });
    default:
      return getAudioTracks(api, userId, container);
  }
}
