import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';
import { fetchItems, ITEM_FIELDS, LIST_OPTIONS } from './lists';
import { getAudioTracks } from './music';

const DETAILS = { ...LIST_OPTIONS, fields: [...ITEM_FIELDS, 'MediaSources', 'Chapters', 'Overview'] };

/** What there is to download in a container. Episodes without a file stay out. */
export function getDownloadChildren(
  api: ApiClient,
  userId: string,
  container: BaseItemDto,
): Promise<BaseItemDto[]> {
  const id = container.Id ?? '';
  switch (container.Type) {
    case 'Playlist':
      return fetchItems(api, `/Playlists/${pathId(id)}/Items`, { userId, ...DETAILS });
    case 'Season': {
      const seriesId = container.SeriesId || container.ParentId || '';
      const query = { seasonId: id, userId, isMissing: false, ...DETAILS };
      return fetchItems(api, `/Shows/${pathId(seriesId)}/Episodes`, query);
    }
    case 'Series':
      return fetchItems(api, `/Shows/${pathId(id)}/Episodes`, { userId, isMissing: false, ...DETAILS });
    case 'BoxSet':
    case 'Folder':
      return fetchItems(api, '/Items', {
        userId,
        parentId: id,
        recursive: true,
        mediaTypes: ['Video', 'Audio'],
        isMissing: false,
        ...DETAILS,
      });
    default:
      return getAudioTracks(api, userId, container);
  }
}
