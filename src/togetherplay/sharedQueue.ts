import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { AudioControls } from '@/audio/controls';
import type { AudioQueue, QueueEntry } from '@/audio/queue';
import { artistLine, type SlimItem } from '@/audio/slimItem';
import { audioState, useAudioStore } from '@/audio/store';
import { MAX_SHARED_ENTRIES, type SharedItem, type SharedQueue } from '@/together/wire';
import type { OutsideItem } from '@/ui/imageRules';
import type { QueueBinding } from './playerPort';

// The music queue as devices in a room tell it to each other.

/** So many of its entries stand before the one that plays. */
const LEAD = MAX_SHARED_ENTRIES / 5;

/** `path` and `art`: where this device shares the file and its picture. */
export const sharedAudioItem = (
  item: BaseItemDto,
  { path, art }: { path: string | null; art: string | null },
): SharedItem => ({
  id: item.Id ?? '',
  serverId: item.ServerId ?? null,
  name: item.Name || 'Track',
  type: item.Type ?? 'Audio',
  runTimeTicks: item.RunTimeTicks ?? null,
  mediaSourceId: item.MediaSources?.[0]?.Id ?? null,
  container: item.Container ?? null,
  album: item.Album ?? null,
  artist: artistLine(item),
  albumId: item.AlbumId ?? null,
  albumTag: item.AlbumPrimaryImageTag ?? null,
  path,
  art,
});

/** For a title whose picture no server of this device has. */
export const withCover = (cover: string | null): Partial<OutsideItem> =>
  cover ? { pictures: { poster: cover } } : {};

const audioItemOf = (item: SharedItem, cover: string | null): SlimItem => ({
  Id: item.id,
  ServerId: item.serverId ?? undefined,
  Name: item.name,
  Type: item.type as SlimItem['Type'],
  MediaType: 'Audio',
  RunTimeTicks: item.runTimeTicks ?? undefined,
  Album: item.album ?? undefined,
  AlbumId: item.albumId ?? undefined,
  AlbumPrimaryImageTag: item.albumTag ?? undefined,
  Artists: item.artist ? [item.artist] : undefined,
  Container: item.container ?? undefined,
  MediaSources: item.mediaSourceId ? [{ Id: item.mediaSourceId }] : undefined,
  ...withCover(cover),
});

type Share = (entry: QueueEntry) => SharedItem;

/** A window around the entry that plays. */
export function toSharedQueue(queue: AudioQueue, longForm: boolean, share: Share): SharedQueue {
  const { entries, index, shuffle, repeat } = queue;
  if (index < 0 || !entries.length) return { entries: [], index: -1, shuffle, repeat, longForm };
  const lead = Math.min(index, LEAD);
  const first = index - lead;
  return {
    entries: entries
      .slice(first, first + MAX_SHARED_ENTRIES)
      .map((entry) => ({ key: entry.key, item: share(entry) })),
    index: lead,
    shuffle,
    repeat,
    longForm,
  };
}

/** `coverOf`: the address of a song's cover, where this device's server doesn't have it. */
export const fromSharedQueue = (
  { entries, index, shuffle, repeat }: SharedQueue,
  coverOf: (item: SharedItem) => string | null = () => null,
): AudioQueue => ({
  entries: entries.map(({ key, item }) => ({ key, item: audioItemOf(item, coverOf(item)), user: false })),
  index,
  original: entries.map(({ key }) => key),
  shuffle,
  repeat,
  source: null,
});

/** Changes with the order, the shuffling and the repeating, not with the song. */
export const queueSignature = ({
  entries,
  shuffle,
  repeat,
}: Pick<AudioQueue, 'shuffle' | 'repeat'> & { entries: readonly { key: string }[] }): string =>
  `${shuffle ? 1 : 0}${repeat}|${entries.map(({ key }) => key).join()}`;

/** The queue of the device that hosts a room. */
export function hostQueue(session: AudioControls, share: Share): QueueBinding {
  const { direct } = session;
  const stops = new Set<() => void>();
  const kept = (stop: () => void) => {
    stops.add(stop);
    return () => {
      stops.delete(stop);
      stop();
    };
  };
  return {
    snapshot() {
      const { queue, longForm } = audioState();
      return toSharedQueue(queue, longForm, share);
    },
    track() {
      const { entries, index } = audioState().queue;
      return entries[index]?.key ?? null;
    },
    onTrack: (listener) => kept(session.onTrackChange(listener)),
    onQueue(listener) {
      let known = queueSignature(audioState().queue);
      return kept(
        useAudioStore.subscribe(({ queue }, { queue: before }) => {
          const { entries, shuffle, repeat } = queue;
          // A long queue is only read when something of it is new.
          if (entries === before.entries && shuffle === before.shuffle && repeat === before.repeat) return;
          const signature = queueSignature(queue);
          if (signature === known) return;
          known = signature;
          listener();
        }),
      );
    },
    apply(action, play) {
      if (action.action === 'next') direct.next(play);
      else if (action.action === 'previous') direct.previous(play);
      else if (action.action === 'jump') direct.jump(action.key, play);
      else if (action.action === 'shuffle') direct.shuffle(action.on);
      else if (action.action === 'repeat') direct.repeat(action.mode);
    },
    dispose() {
      for (const stop of stops) stop();
      stops.clear();
    },
  };
}

const GAPLESS_WITHIN_MS = 2000;
const GAPLESS_SLACK_MS = 500;
const SLOWEST_RATE = 0.25;

/** How long to wait for a player that is about to reach the group's song by itself; null for one that must be moved. */
export function waitForGapless(at: {
  queue: SharedQueue | null;
  playerTrack: string | null;
  groupTrack: string;
  /** Seconds left of the player's song. */
  remaining: number | null;
  rate: number;
}): number | null {
  const { queue, playerTrack, groupTrack, remaining, rate } = at;
  if (!queue || !playerTrack || remaining === null) return null;
  const place = queue.entries.findIndex(({ key }) => key === playerTrack);
  if (place < 0 || queue.entries[place + 1]?.key !== groupTrack) return null;
  const wait = (remaining / Math.max(SLOWEST_RATE, rate)) * 1000;
  return wait <= GAPLESS_WITHIN_MS ? wait + GAPLESS_SLACK_MS : null;
}
