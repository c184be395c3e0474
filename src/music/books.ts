import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';

/** A book of several files is nothing of its own to the server: its first file stands for all, under the book's name. */
export function wholeBooks(files: readonly BaseItemDto[]): BaseItemDto[] {
  const books = new Map<string, BaseItemDto>();
  for (const file of files) {
    const { Type, ParentId, Album, Id } = file;
    const isPart = Type === 'AudioBook' && !!ParentId && !!Album;
    const key = isPart ? `${ParentId} ${Album}` : `${Id}`;
    const first = books.get(key);
    books.set(key, first && isPart ? { ...first, Name: Album } : file);
  }
  return [...books.values()];
}
