import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';

// Nothing can be downloaded yet: every answer here is the one of a device without downloads.

export type DownloadStatus = {
  state: 'none' | 'queued' | 'downloading' | 'paused' | 'failed' | 'completed';
  progress?: number;
  missing?: boolean;
};

export type DownloadRecord = {
  itemId: string;
  serverId: string;
  userId: string;
  state: 'queued' | 'preparing' | 'downloading' | 'paused' | 'failed' | 'cancelled' | 'completed';
  item: BaseItemDto;
  group: { id: string; type: 'Series' | 'MusicAlbum' | 'Single' };
  source?: { kind: string };
  bytesDone?: number;
  bytesTotal?: number;
};

export type DownloadCollection = { id: string; serverId: string; itemIds: string[]; item: BaseItemDto };

/** A show, an album or a single item, with what the device holds of it. */
export type DownloadedGroup = {
  id: string;
  type: DownloadRecord['group']['type'];
  item: BaseItemDto;
  records: DownloadRecord[];
  serverId: string;
};
/** The downloads of one server. */
export type ServerSection = { serverId: string; groups: DownloadedGroup[] };

const NONE: DownloadStatus = { state: 'none' };
const NO_RECORDS: Readonly<Record<string, DownloadRecord>> = {};
const NO_LISTS = { sections: [] };
const NO_COLLECTIONS: Readonly<Record<string, DownloadCollection>> = {};

export const downloadsSupported: boolean = false;

export const downloadsState = () => ({ records: NO_RECORDS, collections: NO_COLLECTIONS });
export const useDownloadsStore = <T>(select: (state: ReturnType<typeof downloadsState>) => T): T =>
  select(downloadsState());

/** Saves new lists at once. There is nothing to replace yet. */
export const replaceDownloads = (
  _records: Readonly<Record<string, DownloadRecord>>,
  _collections: Readonly<Record<string, DownloadCollection>>,
): void => {};

/** The signed-in server's downloads come first. */
export const useDownloadLists = (): { sections: readonly ServerSection[] } => NO_LISTS;

export const downloadedItem = (_itemId: string): BaseItemDto | null => null;

export const downloadedChildren = (_parentId: string | null | undefined): BaseItemDto[] | null => null;

export const useLocalImage = (_id: string | null | undefined, _variant: string): string | null => null;

export const useDownloadStatus = (_id: string | null | undefined): DownloadStatus => NONE;

/** How many members of a downloaded collection there are. */
export const useCollectionCounts = (_id: string | null | undefined): { done: number; total: number } | null =>
  null;

/** Something saved from another server than the one signed in to. */
export const useOtherServerDownload = (
  _id: string | null | undefined,
): { serverId: string; item: BaseItemDto } | null => null;
/** The page of such a download. */
export const OtherServerDownloadDetail = (_props: { serverId: string; item: BaseItemDto }): null => null;

const ACTIVE: readonly DownloadRecord['state'][] = ['downloading', 'queued', 'preparing'];

/** How many downloads are under way, else "!" when one has failed. */
export function downloadsBadge(records: Readonly<Record<string, DownloadRecord>>): string | null {
  const states = Object.values(records).map(({ state }) => state);
  const active = states.filter((state) => ACTIVE.includes(state)).length;
  return active ? String(active) : states.includes('failed') ? '!' : null;
}
export const useDownloadsBadge = (): string | null =>
  useDownloadsStore(({ records }) => downloadsBadge(records));

export const canDownload = (_item: BaseItemDto): boolean => false;

const DOWNLOADABLE: readonly (string | undefined)[] = [
  'Movie',
  'Episode',
  'Video',
  'MusicVideo',
  'Audio',
  'AudioBook',
  'MusicAlbum',
  'Playlist',
  'Season',
  'Series',
  'BoxSet',
  'Folder',
];
/** Could it be downloaded, where downloads are supported? */
export const isDownloadable = ({ Id, Type, MediaType }: BaseItemDto): boolean =>
  !!Id && (DOWNLOADABLE.includes(Type) || MediaType === 'Video' || MediaType === 'Audio');

/** The status of an item's download, or of the downloaded collection of that id. */
export const statusOf = (_id: string, _state: ReturnType<typeof downloadsState>): DownloadStatus => NONE;

/** Several qualities to choose from? Then the sheet starts the download. */
export const asksDownloadQuality = (_item: BaseItemDto): boolean => false;
export const openDownloadQuality = (_item: BaseItemDto): void => {};

export const removeServerDownloads = async (_serverId: string): Promise<void> => {};

/** The mark that a server plugin puts behind the name of a song that isn't in the library yet. */
const CATALOG_MARK = /\s+☁\s*$/;
export const isCatalogSong = (item: BaseItemDto): boolean => CATALOG_MARK.test(item.Name ?? '');
export const savedName = (name: string): string => name.replace(CATALOG_MARK, '');

/** Catalog songs that the library has by now: the id in the catalog, and that of the saved copy. */
export type CatalogLinks = Readonly<Record<string, string>>;
const NO_LINKS: CatalogLinks = {};
export const useCatalogLinks = (): CatalogLinks => NO_LINKS;
export const useSavedId = <Id extends string | null | undefined>(id: Id): Id | string => id;

type SongId = string | null | undefined;
/** A catalog song and its saved copy are the same song. */
export const sameSong = (links: CatalogLinks, a: SongId, b: SongId): boolean =>
  !!a && !!b && (links[a] ?? a) === (links[b] ?? b);

export const downloads = {
  /** Queues an item, or all that a container holds, and tells the user. */
  async download(_item: BaseItemDto): Promise<void> {},
  async remove(_id: string): Promise<void> {},
  /** A collection with all its downloads. */
  async removeGroup(_id: string): Promise<void> {},
};

/** Starts the downloads once; a later call changes nothing. */
export const startDownloads = (): void => {};
