import { shuffled } from '@/playback/shuffled';
import type { SlimItem } from './slimItem';

// The play queue as a plain record. Each operation gives a new one, or the very same when nothing changes.
//
// Behind the entry that plays stand, in this order: what the user put there ("play next", "add to queue"), the rest of
// the chosen list, and songs that radio added.

export type QueueEntry = {
  /** Unique in its queue: the same song can stand there twice. */
  key: string;
  item: SlimItem;
  /** Put there by "play next" or "add to queue". */
  user: boolean;
  /** Added by radio. */
  autoplay?: true;
};

export type RepeatMode = 'off' | 'all' | 'one';
/** The album, playlist or other container that the queue was made from. */
export type QueueSource = { name: string | null; id: string | null; type: string | null };

export type AudioQueue = {
  /** In the order in which they play, with what has played. */
  entries: QueueEntry[];
  /** Of the entry that plays; -1 in an empty queue. */
  index: number;
  /** Keys in the order before shuffling, without those that the user added. */
  original: string[];
  shuffle: boolean;
  repeat: RepeatMode;
  source: QueueSource | null;
};

/** An entry with its place in the queue, as `moveEntry` takes it. */
export type PlacedEntry = { entry: QueueEntry; index: number };
export type QueueSections = {
  current: QueueEntry | null;
  /** What the user added. */
  upNext: PlacedEntry[];
  /** The rest of the chosen list. */
  rest: PlacedEntry[];
  /** What radio added. */
  autoplay: PlacedEntry[];
};

export type QueueDeps = { makeKey(): string; random(): number };

let made = 0;
const defaultDeps: QueueDeps = {
  makeKey: () => `q${Date.now().toString(36)}${(made++).toString(36)}`,
  random: Math.random,
};

export const emptyQueue = (): AudioQueue => ({
  entries: [],
  index: -1,
  original: [],
  shuffle: false,
  repeat: 'off',
  source: null,
});

// Asking

export const currentEntry = ({ entries, index }: AudioQueue): QueueEntry | null => entries[index] ?? null;

/** The place of the entry that follows by itself. */
function upcomingIndex({ entries, index, repeat }: AudioQueue): number | null {
  if (index < 0 || entries.length === 0) return null;
  if (repeat === 'one') return index;
  if (index + 1 < entries.length) return index + 1;
  return repeat === 'all' ? 0 : null;
}

export function upcomingEntry(queue: AudioQueue): QueueEntry | null {
  const index = upcomingIndex(queue);
  return index === null ? null : (queue.entries[index] ?? null);
}

export const upcomingEntries = ({ entries, index }: AudioQueue): QueueEntry[] =>
  index < 0 ? [] : entries.slice(index + 1);

/** Where the rest of the list begins, behind what the user added. */
function userBlockEnd({ entries, index }: AudioQueue): number {
  let end = index + 1;
  while (entries[end]?.user) end++;
  return end;
}

export function queueSections(queue: AudioQueue): QueueSections {
  if (queue.index < 0) return { current: null, upNext: [], rest: [], autoplay: [] };
  const placed = queue.entries.map((entry, index) => ({ entry, index }));
  const end = userBlockEnd(queue);
  const later = placed.slice(end);
  return {
    current: currentEntry(queue),
    upNext: placed.slice(queue.index + 1, end),
    rest: later.filter(({ entry }) => !entry.autoplay),
    autoplay: later.filter(({ entry }) => entry.autoplay),
  };
}

export const nextRepeat = (mode: RepeatMode): RepeatMode =>
  mode === 'off' ? 'all' : mode === 'all' ? 'one' : 'off';

// Changing

type NewQueue = { shuffle?: boolean; repeat?: RepeatMode; source?: QueueSource | null };

export function playNow(
  items: SlimItem[],
  startIndex: number,
  { shuffle = false, repeat = 'off', source = null }: NewQueue = {},
  { makeKey, random }: QueueDeps = defaultDeps,
): AudioQueue {
  if (!items.length) return { ...emptyQueue(), repeat };
  const list: QueueEntry[] = items.map((item) => ({ key: makeKey(), item, user: false }));
  const start = Math.min(Math.max(0, startIndex), list.length - 1);
  const entries = shuffle
    ? [
        ...list.slice(start, start + 1),
        ...shuffled(
          list.filter((_, place) => place !== start),
          random,
        ),
      ]
    : list;
  const original = list.map(({ key }) => key);
  return { entries, index: shuffle ? 0 : start, original, shuffle, repeat, source };
}

function insertAt(queue: AudioQueue, place: number, items: SlimItem[], deps: QueueDeps): AudioQueue {
  if (!items.length) return queue;
  if (queue.index < 0) return playNow(items, 0, { repeat: queue.repeat }, deps);
  const added = items.map((item) => ({ key: deps.makeKey(), item, user: true }));
  return { ...queue, entries: queue.entries.toSpliced(place, 0, ...added) };
}

/** Right behind what plays. */
export const playNext = (queue: AudioQueue, items: SlimItem[], deps = defaultDeps): AudioQueue =>
  insertAt(queue, queue.index + 1, items, deps);

/** Behind what the user has added before. */
export const addToQueue = (queue: AudioQueue, items: SlimItem[], deps = defaultDeps): AudioQueue =>
  insertAt(queue, userBlockEnd(queue), items, deps);

/** Only what is still to come can be moved, and never in front of what plays. */
export function moveEntry(queue: AudioQueue, from: number, to: number): AudioQueue {
  const { entries, index } = queue;
  const moved = entries[from];
  const target = Math.min(Math.max(to, index + 1), entries.length - 1);
  if (!moved || from <= index || target === from) return queue;
  return { ...queue, entries: entries.toSpliced(from, 1).toSpliced(target, 0, moved) };
}

const without = (queue: AudioQueue, gone: (entry: QueueEntry, place: number) => boolean): AudioQueue => {
  const entries = queue.entries.filter((entry, place) => !gone(entry, place));
  if (entries.length === queue.entries.length) return queue;
  const keys = new Set(entries.map(({ key }) => key));
  const current = currentEntry(queue);
  return {
    ...queue,
    entries,
    index: current ? entries.indexOf(current) : queue.index,
    original: queue.original.filter((key) => keys.has(key)),
  };
};

export const removeEntry = (queue: AudioQueue, key: string): AudioQueue =>
  without(queue, (entry, place) => entry.key === key && place !== queue.index);

export const clearUpcoming = (queue: AudioQueue): AudioQueue =>
  queue.index < 0 ? queue : without(queue, (_, place) => place > queue.index);

/** Takes out what radio added and hasn't played. */
export const dropAutoplay = (queue: AudioQueue): AudioQueue =>
  without(queue, ({ autoplay }, place) => !!autoplay && place > queue.index);

export function replaceItem(queue: AudioQueue, key: string, item: SlimItem): AudioQueue {
  const place = queue.entries.findIndex((entry) => entry.key === key);
  const entry = queue.entries[place];
  return entry ? { ...queue, entries: queue.entries.with(place, { ...entry, item }) } : queue;
}

export function appendAutoplay(
  queue: AudioQueue,
  items: SlimItem[],
  { makeKey }: QueueDeps = defaultDeps,
): AudioQueue {
  if (!items.length || queue.index < 0) return queue;
  const added: QueueEntry[] = items.map((item) => ({ key: makeKey(), item, user: false, autoplay: true }));
  return {
    ...queue,
    entries: [...queue.entries, ...added],
    original: [...queue.original, ...added.map(({ key }) => key)],
  };
}

export const setRepeat = (queue: AudioQueue, repeat: RepeatMode): AudioQueue => ({ ...queue, repeat });

// Moving on

export function jumpTo(queue: AudioQueue, key: string): AudioQueue {
  const index = queue.entries.findIndex((entry) => entry.key === key);
  return index < 0 ? queue : { ...queue, index };
}

/** `manual`: the user wants the next one; else a song has ended. Null where nothing follows. */
export function advance(queue: AudioQueue, manual = false): AudioQueue | null {
  const { entries, index, repeat } = queue;
  if (index < 0) return null;
  if (repeat === 'one' && !manual) return queue;
  if (index + 1 < entries.length) return { ...queue, index: index + 1 };
  return repeat !== 'off' && entries.length ? { ...queue, index: 0 } : null;
}

export function back(queue: AudioQueue): AudioQueue | null {
  const { entries, index, repeat } = queue;
  if (index > 0) return { ...queue, index: index - 1 };
  return index === 0 && repeat === 'all' && entries.length > 1
    ? { ...queue, index: entries.length - 1 }
    : null;
}

// Shuffling

export function setShuffle(queue: AudioQueue, on: boolean, { random }: QueueDeps = defaultDeps): AudioQueue {
  if (on === queue.shuffle) return queue;
  if (queue.index < 0) return { ...queue, shuffle: on };
  if (!on) return unshuffled(queue);
  const end = userBlockEnd(queue);
  const later = queue.entries.slice(end);
  const entries = [
    ...queue.entries.slice(0, end),
    ...shuffled(
      later.filter(({ autoplay }) => !autoplay),
      random,
    ),
    ...later.filter(({ autoplay }) => autoplay),
  ];
  return { ...queue, entries, shuffle: true };
}

function unshuffled(queue: AudioQueue): AudioQueue {
  const { entries, index, original } = queue;
  const end = userBlockEnd(queue);
  const current = currentEntry(queue);
  const places = new Map(original.map((key, place) => [key, place]));
  const placeOf = ({ key }: QueueEntry) => places.get(key) ?? Number.POSITIVE_INFINITY;
  const inOrder = (list: QueueEntry[]) =>
    [...list].sort((a, b) => (placeOf(a) === placeOf(b) ? 0 : placeOf(a) - placeOf(b)));

  // A song that the list doesn't hold has no place in it: only what follows can be put in order.
  if (!current || current.user || !places.has(current.key))
    return {
      ...queue,
      entries: [...entries.slice(0, end), ...inOrder(entries.slice(end))],
      shuffle: false,
    };

  const block = entries.slice(index + 1, end);
  const list = inOrder(entries.filter((entry) => places.has(entry.key) && !block.includes(entry)));
  const at = list.indexOf(current);
  // What the user added and moved further down is still to come; what of it has played is forgotten.
  const movedDown = entries.slice(end).filter((entry) => !places.has(entry.key));
  return {
    ...queue,
    entries: [...list.slice(0, at + 1), ...block, ...movedDown, ...list.slice(at + 1)],
    index: at,
    shuffle: false,
  };
}
