import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { normalizeId } from '@/accounts/addresses';
import { isAudioItem } from '@/api/itemTypes';
import type { PlayOrder } from './messages';

type Items = BaseItemDto[];

/** What an order to play comes to on this device. */
export type PlayPlan =
  | {
      kind: 'audio';
      item: BaseItemDto;
      /** All songs, `item` at `index`; null where it plays by itself. */
      list: Items | null;
      index: number;
      shuffle: boolean;
      startPositionTicks: number;
    }
  | { kind: 'video'; item: BaseItemDto; queue: Items; startPositionTicks: number }
  | { kind: 'queue'; how: 'next' | 'last'; items: Items }
  | { kind: 'mix'; item: BaseItemDto }
  | { kind: 'refuse'; text: string }
  | { kind: 'none' };

/** These are no songs of a list. */
const CONTAINERS: readonly (string | undefined)[] = [
  'MusicAlbum',
  'MusicArtist',
  'MusicGenre',
  'Playlist',
  'Series',
  'Season',
  'BoxSet',
  'Folder',
  'CollectionFolder',
];

/** A folder's photos come along with its films. */
const plays = ({ Type }: BaseItemDto): boolean => Type !== 'Photo' && Type !== 'Book';

const hasId =
  (id: string | undefined) =>
  ({ Id }: BaseItemDto) =>
    !!Id && normalizeId(Id) === normalizeId(id ?? '');

/** `playing`: what plays now, or null. */
export function playPlan(order: PlayOrder, found: Items, playing: 'audio' | 'video' | null): PlayPlan {
  const { command, itemIds, startIndex } = order;
  const items = found.filter(plays);
  const start = Math.max(0, items.findIndex(hasId(itemIds[startIndex])));
  const item = items[start];
  if (!item) return { kind: 'none' };
  const isAudio = isAudioItem(item);
  if (command === 'PlayInstantMix') return { kind: 'mix', item };

  const adds = command === 'PlayNext' || command === 'PlayLast';
  if (adds && playing) {
    const how = command === 'PlayNext' ? 'next' : 'last';
    return playing === 'audio' && isAudio
      ? { kind: 'queue', how, items: items.filter(isAudioItem) }
      : { kind: 'refuse', text: 'This device can add only music to the queue that plays.' };
  }
  const startPositionTicks = adds ? 0 : order.startPositionTicks;
  if (!isAudio) return { kind: 'video', item, queue: items.slice(start + 1), startPositionTicks };
  const isList = items.length > 1 && !items.some(({ Type }) => CONTAINERS.includes(Type));
  return {
    kind: 'audio',
    item,
    list: isList ? items : null,
    index: isList ? start : 0,
    shuffle: command === 'PlayShuffle',
    startPositionTicks,
  };
}
