import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ApiClient } from '@/accounts/client';
import { readChapters } from './fileChapters';
import { fetchItems, getItemsByIds, ITEM_FIELDS, LIST_OPTIONS } from './lists';

// To the server each file of an audiobook is an item, and a book of several files nothing but the folder they lie in.
// Here that folder is the book.

type Files = readonly BaseItemDto[];

const sum = (files: Files, ticksOf: (file: BaseItemDto) => number | null | undefined) =>
  files.reduce((ticks, file) => ticks + (ticksOf(file) ?? 0), 0);

function bookOf(folder: BaseItemDto, files: Files): BaseItemDto {
  const { Id, ImageTags, Album, AlbumArtist, AlbumArtists, Genres, Overview, ProductionYear } =
    files[0] ?? {};
  const length = sum(files, ({ RunTimeTicks }) => RunTimeTicks);
  const heard = sum(files, ({ RunTimeTicks, UserData }) =>
    UserData?.Played ? RunTimeTicks : UserData?.PlaybackPositionTicks,
  );
  return {
    ...folder,
    Type: 'AudioBook',
    MediaType: 'Audio',
    Name: Album,
    AlbumArtist,
    AlbumArtists,
    Genres,
    Overview: folder.Overview || Overview,
    ProductionYear,
    RunTimeTicks: length,
    ParentPrimaryImageItemId: Id,
    ParentPrimaryImageTag: ImageTags?.Primary,
    UserData: folder.UserData && {
      ...folder.UserData,
      PlayedPercentage: length ? (heard / length) * 100 : 0,
    },
  };
}

/** The book that a folder is; null for any other folder. */
export async function bookIn(
  api: ApiClient,
  userId: string,
  folder: BaseItemDto,
): Promise<BaseItemDto | null> {
  const files = await fetchItems(api, '/Items', {
    userId,
    parentId: folder.Id,
    includeItemTypes: ['AudioBook'],
    sortBy: ['ParentIndexNumber', 'IndexNumber', 'SortName'],
    ...LIST_OPTIONS,
    fields: [...ITEM_FIELDS, 'Genres', 'Overview'],
  });
  const isBook = files.length > 1 && files.every(({ Album }) => !!Album && Album === files[0]?.Album);
  return isBook ? bookOf(folder, files) : null;
}

/** Adds what the server doesn't know: that a folder is a book, and the chapters of a file. */
export async function wholeBook(api: ApiClient, userId: string, item: BaseItemDto): Promise<BaseItemDto> {
  if (item.Type === 'Folder') return (await bookIn(api, userId, item)) ?? item;
  if (item.Type !== 'AudioBook' || item.Chapters?.length) return item;
  return { ...item, Chapters: await readChapters(api, item.Id ?? '').catch(() => []) };
}

/** The files of a book, which may have its picture alone. */
export const withCover = ({ Id, ImageTags }: BaseItemDto, files: Files): BaseItemDto[] =>
  files.map((file) => ({ ...file, AlbumId: Id, AlbumPrimaryImageTag: ImageTags?.Primary }));

/** In place of files the books that they are of. */
export async function booksWith(api: ApiClient, userId: string, files: Files): Promise<BaseItemDto[]> {
  const folders = await getItemsByIds(api, userId, folderIds(files));
  const books = await Promise.all(folders.map((folder) => bookIn(api, userId, folder)));
  const found = files.map((file) => books.find((book) => book?.Id === file.ParentId) ?? file);
  return [...new Set(found)];
}

const folderIds = (files: Files) => [
  ...new Set(files.flatMap(({ Type, ParentId }) => (Type === 'AudioBook' && ParentId) || [])),
];

type BookFile = BaseItemDto & { folder?: BaseItemDto };

/** A file tells only the id of its folder. */
export async function withFolders(api: ApiClient, userId: string, files: Files): Promise<BookFile[]> {
  const folders = await getItemsByIds(api, userId, folderIds(files));
  return files.map((file) => ({ ...file, folder: folders.find(({ Id }) => Id === file.ParentId) }));
}

/** A long list of such files with each book in it once. */
export function wholeBooks(files: readonly BookFile[]): BaseItemDto[] {
  const books = new Map<string, BookFile[]>();
  for (const file of files) {
    const key = file.folder && file.Album ? `${file.ParentId} ${file.Album}` : `${file.Id}`;
    books.set(key, [...(books.get(key) ?? []), file]);
  }
  return [...books.values()].flatMap((parts) => {
    const [first] = parts;
    if (!first?.folder || parts.length === 1) return parts;
    // While the folder may hold something else as well, the book's first file stands for it.
    return first.folder.ChildCount === parts.length
      ? bookOf(first.folder, parts)
      : { ...first, Name: first.Album };
  });
}

/** A list so short that a single book of dozens of files would fill it. */
export async function shortList(
  api: ApiClient,
  userId: string,
  length: number,
  fetch: (limit: number) => Promise<BaseItemDto[]>,
): Promise<BaseItemDto[]> {
  const items = await fetch(length);
  if (!items.some(({ Type }) => Type === 'AudioBook')) return items;
  return wholeBooks(await withFolders(api, userId, await fetch(10 * length))).slice(0, length);
}
