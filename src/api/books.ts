import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ApiClient } from '@/accounts/client';
import { present } from '@/basics/guards';
import { readChapters } from './fileChapters';
import { DISC_ORDER, fetchItems, getItemsByIds, ITEM_FIELDS, LIST_OPTIONS, LONG_LIST } from './lists';

// To the server each file of an audiobook is an item, and a book of several files nothing but the folder they lie in.
// Here that folder is the book.

type Files = readonly BaseItemDto[];

const DISC = '(cd|dis[ck])\\W*\\d+';
/** Each disc of a book may have a folder of its own, and its files may name it behind the book's title. */
const isDisc = ({ Name }: BaseItemDto) => new RegExp(`^${DISC}$`, 'i').test(Name ?? '');
const titleOf = ({ Album }: BaseItemDto) => Album?.replace(new RegExp(`\\W+${DISC}\\W*$`, 'i'), '');

const sum = (files: Files, ticksOf: (file: BaseItemDto) => number | null | undefined) =>
  files.reduce((ticks, file) => ticks + (ticksOf(file) ?? 0), 0);

function bookOf(folder: BaseItemDto, files: Files): BaseItemDto {
  const first = files[0] ?? {};
  const { Id, ImageTags, AlbumArtist, AlbumArtists, Genres, Overview, ProductionYear } = first;
  const length = sum(files, ({ RunTimeTicks }) => RunTimeTicks);
  const heard = sum(files, ({ RunTimeTicks, UserData }) =>
    UserData?.Played ? RunTimeTicks : UserData?.PlaybackPositionTicks,
  );
  // The cache saves no value that is undefined: with one, an answer would never be the same as before.
  return present({
    ...folder,
    Type: 'AudioBook',
    MediaType: 'Audio',
    Name: titleOf(first),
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
  });
}

/** The book of these files, where their folder holds others, too. */
export function bookByFile(files: Files): BaseItemDto {
  const [first = {}] = files;
  const UserData = first.UserData && {
    ...first.UserData,
    Played: files.every((file) => file.UserData?.Played),
    PlaybackPositionTicks: 0,
  };
  // The server would delete the first file alone.
  return bookOf({ ...first, PartCount: files.length, CanDelete: false, UserData }, files);
}

/** The book that a folder is; null for any other folder. */
export async function bookIn(
  api: ApiClient,
  userId: string,
  folder: BaseItemDto,
): Promise<BaseItemDto | null> {
  if (isDisc(folder)) return null;
  const query = {
    userId,
    parentId: folder.Id,
    sortBy: DISC_ORDER,
    ...LIST_OPTIONS,
    fields: [...ITEM_FIELDS, 'Genres', 'Overview'],
  };
  const inside = await fetchItems(api, '/Items', { ...query, includeItemTypes: ['AudioBook', 'Folder'] });
  const files = inside.some(isDisc)
    ? await fetchItems(api, '/Items', { ...query, includeItemTypes: ['AudioBook'], recursive: true })
    : inside.filter(({ Type }) => Type === 'AudioBook');
  const [title] = files.map(titleOf);
  return title && files.length > 1 && files.every((file) => titleOf(file) === title)
    ? bookOf(folder, files)
    : null;
}

/** Adds what the server doesn't know: that a folder is a book, and the chapters of a file. */
export async function wholeBook(api: ApiClient, userId: string, item: BaseItemDto): Promise<BaseItemDto> {
  if (item.Type === 'Folder') {
    const [above] = isDisc(item) ? await foldersAt(api, userId, [item]) : [item];
    return (above && (await bookIn(api, userId, above))) ?? item;
  }
  if (item.Type !== 'AudioBook' || item.Chapters?.length) return item;
  return { ...item, Chapters: await readChapters(api, item.Id ?? '').catch(() => []) };
}

/** The files of a book, which may have its picture alone, numbered through all its discs. */
export const withCover = ({ Id, ImageTags }: BaseItemDto, files: Files): BaseItemDto[] =>
  files.map((file, at) => ({
    ...file,
    IndexNumber: at + 1,
    AlbumId: Id,
    AlbumPrimaryImageTag: ImageTags?.Primary,
  }));

/** In place of files the books that they are of. */
export async function booksWith(api: ApiClient, userId: string, files: Files): Promise<BaseItemDto[]> {
  const placed = await withFolders(api, userId, files);
  const folders = new Set(placed.flatMap(({ folder }) => folder ?? []));
  const books = await Promise.all([...folders].map((folder) => bookIn(api, userId, folder)));
  const found = files.map((file, at) => books.find((book) => book?.Id === placed[at]?.folder?.Id) ?? file);
  return [...new Set(found)];
}

const foldersAt = (api: ApiClient, userId: string, items: Files) =>
  getItemsByIds(
    api,
    userId,
    [...new Set(items.flatMap(({ ParentId }) => ParentId ?? []))],
    [...ITEM_FIELDS, 'ParentId', 'RecursiveItemCount'],
  );

type BookFile = BaseItemDto & { folder?: BaseItemDto };

/** A file tells only the id of its folder. */
export async function withFolders(api: ApiClient, userId: string, files: Files): Promise<BookFile[]> {
  const near = await foldersAt(
    api,
    userId,
    files.filter(({ Type }) => Type === 'AudioBook'),
  );
  const above = await foldersAt(api, userId, near.filter(isDisc));
  return files.map((file) => {
    const folder = near.find(({ Id }) => Id === file.ParentId);
    return { ...file, folder: above.find(({ Id }) => Id === folder?.ParentId) ?? folder };
  });
}

/** All files of the book that this one is of. */
export async function filesOfBook(api: ApiClient, userId: string, part: BaseItemDto): Promise<BaseItemDto[]> {
  const { ParentId } = part;
  if (!ParentId || !part.Album) return [];
  const [placed] = await withFolders(api, userId, [part]);
  const parentId = placed?.folder?.Id ?? ParentId;
  const files = await fetchItems(
    api,
    '/Items',
    {
      userId,
      parentId,
      recursive: parentId !== ParentId,
      includeItemTypes: ['AudioBook'],
      sortBy: DISC_ORDER,
      ...LIST_OPTIONS,
      fields: [...ITEM_FIELDS, 'MediaSources', 'Chapters', 'Genres'],
    },
    LONG_LIST,
  );
  return files.filter((file) => titleOf(file) === titleOf(part));
}

export async function getLaterBookParts(
  api: ApiClient,
  userId: string,
  part: BaseItemDto,
): Promise<BaseItemDto[]> {
  const files = await filesOfBook(api, userId, part);
  return files.slice(files.findIndex(({ Id }) => Id === part.Id) + 1);
}

/** A long list of such files with each book in it once. */
export function wholeBooks(files: readonly BookFile[]): BaseItemDto[] {
  const books = new Map<string, BookFile[]>();
  for (const file of files) {
    const title = titleOf(file);
    const key = file.folder && title ? `${file.folder.Id} ${title}` : `${file.Id}`;
    books.set(key, [...(books.get(key) ?? []), file]);
  }
  return [...books.values()].flatMap((parts) => {
    const [first] = parts;
    if (!first?.folder || parts.length === 1) return parts;
    return first.folder.RecursiveItemCount === parts.length ? bookOf(first.folder, parts) : bookByFile(parts);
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
