import { randomId } from '../ids';
import { EMPTY_ID } from '../model';
import { shuffled } from '../order';
import { refuse } from '../request';

export type Entry = { ItemId: string; PlaylistItemId: string };
export type RepeatMode = 'RepeatOne' | 'RepeatAll' | 'RepeatNone';
export type ShuffleMode = 'Sorted' | 'Shuffle';

const NONE = -1;
const entryOf = (ItemId: string): Entry => ({ ItemId, PlaylistItemId: randomId() });

/** What a group plays: the list in its own order, and a second one while it is shuffled. */
export class Queue {
  index = NONE;
  changed: number;
  shuffle: ShuffleMode = 'Sorted';
  repeat: RepeatMode = 'RepeatNone';
  #sorted: Entry[] = [];
  #mixed: Entry[] = [];

  constructor(readonly now: () => number) {
    this.changed = now();
  }

  get list(): Entry[] {
    return this.shuffle === 'Shuffle' ? this.#mixed : this.#sorted;
  }

  /** An index that points past the end, as some removals leave it, makes every question after it a bad request. */
  get current(): Entry | null {
    return this.index === NONE ? null : (this.list[this.index] ?? refuse(400));
  }

  get currentId(): string {
    return this.current?.PlaylistItemId ?? EMPTY_ID;
  }

  set(items: readonly string[], index: number) {
    this.#sorted = items.map(entryOf);
    this.#mixed = [];
    this.shuffle = 'Sorted';
    this.repeat = 'RepeatNone';
    this.index = index;
    this.changed = this.now();
  }

  /** Unknown entries leave the group without a current one. */
  choose(id: string): boolean {
    this.index = this.list.findIndex((entry) => entry.PlaylistItemId === id);
    this.changed = this.now();
    return this.index !== NONE;
  }

  add(items: readonly string[], next: boolean) {
    const entries = items.map(entryOf);
    if (next) {
      const { current } = this;
      if (this.shuffle === 'Shuffle') this.#mixed.splice(this.index + 1, 0, ...entries);
      this.#sorted.splice(current ? this.#sorted.indexOf(current) + 1 : 0, 0, ...entries);
    } else {
      if (this.shuffle === 'Shuffle') this.#mixed.push(...entries);
      this.#sorted.push(...entries);
    }
    this.changed = this.now();
  }

  /** Whether the current entry went, too; then the one before it is current. */
  remove(ids: readonly string[]): boolean {
    const { current } = this;
    const stays = (entry: Entry) => !ids.includes(entry.PlaylistItemId);
    this.#sorted = this.#sorted.filter(stays);
    this.#mixed = this.#mixed.filter(stays);
    this.changed = this.now();
    if (!current) return false;
    if (stays(current)) {
      this.index = this.list.indexOf(current);
      return false;
    }
    // Others that went along are not counted.
    this.index = this.index > 0 ? this.index - 1 : this.#sorted.length ? 0 : NONE;
    return true;
  }

  clear(currentToo: boolean) {
    const { current } = this;
    const rest = current && !currentToo ? [current] : [];
    this.#sorted = [...rest];
    this.#mixed = this.shuffle === 'Shuffle' ? [...rest] : [];
    this.index = rest.length ? 0 : NONE;
    this.changed = this.now();
  }

  move(id: string, to: number): boolean {
    const { current, list } = this;
    const from = list.findIndex((entry) => entry.PlaylistItemId === id);
    if (from < 0) return false;
    list.splice(Math.max(0, to), 0, ...list.splice(from, 1));
    this.index = current ? list.indexOf(current) : NONE;
    this.changed = this.now();
    return true;
  }

  step(by: 1 | -1): boolean {
    const last = this.#sorted.length - 1;
    const to = this.index + by;
    if (this.repeat !== 'RepeatOne' && (to < 0 || to > last)) {
      const around = this.repeat === 'RepeatAll';
      this.index = by > 0 === around ? 0 : last;
      if (!around) return false;
    } else if (this.repeat !== 'RepeatOne') this.index = to;
    this.changed = this.now();
    return true;
  }

  /** The current entry stands first and the rest is mixed, each time anew. Sorting what is sorted fails. */
  mix(mode: ShuffleMode) {
    const { current } = this;
    if (mode === 'Shuffle') {
      const rest = shuffled(this.#sorted.filter((entry) => entry !== current));
      this.#mixed = current ? [current, ...rest] : rest;
      if (current) this.index = 0;
    } else {
      if (current) this.index = this.#sorted.indexOf(this.#mixed[this.index] ?? refuse(400));
      this.#mixed = [];
    }
    this.shuffle = mode;
    this.changed = this.now();
  }
}
