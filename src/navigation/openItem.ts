import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { Href } from 'expo-router';
import { type ItemGroup, useOpenInTab, useTabGroup } from './groups';

type LinkedItem = Pick<BaseItemDto, 'Id' | 'Name' | 'Type' | 'CollectionType' | 'ParentId'>;

/** The page that suits an item, in the given tab. */
export function itemHref(group: ItemGroup, item: LinkedItem): Href | null {
  const { Id: id, Type: type, CollectionType: kind } = item;
  if (!id) return null;
  const name = item.Name ?? '';
  if (type === 'CollectionFolder' || type === 'UserView')
    return kind === 'music' || kind === 'books'
      ? { pathname: `/(tabs)/${group}/music/[id]`, params: { id, name, kind } }
      : { pathname: `/(tabs)/${group}/library/[id]`, params: { id, name } };
  if (type === 'Genre') return videoGenreHref(group, item);
  if (type === 'MusicGenre') return musicGenreHref(group, item, item.ParentId ?? '');
  return { pathname: `/(tabs)/${group}/item/[id]`, params: { id, type: type ?? '', name } };
}

export const videoGenreHref = (group: ItemGroup, { Id, Name }: LinkedItem): Href | null =>
  Id
    ? { pathname: `/(tabs)/${group}/genre/[id]`, params: { id: Id, name: Name ?? '', kind: 'video' } }
    : null;

export const musicGenreHref = (group: ItemGroup, genre: LinkedItem, libraryId: string): Href => ({
  pathname: `/(tabs)/${group}/genre/[id]`,
  params: { id: genre.Id ?? '', name: genre.Name ?? '', libraryId },
});

const MAX_SEEDS = 50;
const seeds = new Map<string, BaseItemDto>();

/** Keeps what a tile knew of its item, so that the item's page can draw before its own request answers. */
export function seedItem(item: BaseItemDto): void {
  if (!item.Id) return;
  seeds.delete(item.Id);
  seeds.set(item.Id, item);
  const [oldest] = seeds.keys();
  if (seeds.size > MAX_SEEDS && oldest) seeds.delete(oldest);
}

export const itemSeed = (id: string | null | undefined): BaseItemDto | undefined =>
  id ? seeds.get(id) : undefined;

export const forgetSeeds = (): void => seeds.clear();

/** Opens an item in the tab in which the user is. */
export function useOpenItem(): (item: BaseItemDto) => void {
  const group = useTabGroup();
  const open = useOpenInTab();
  return (item) => {
    const href = itemHref(group, item);
    if (!href) return;
    seedItem(item);
    open(group, href);
  };
}
