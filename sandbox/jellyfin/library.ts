import type { BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';
import type { Item } from './model';
import { plain } from './names';

/** Kinds that stand beside the folder tree: found by name, never inside a library. */
const NAMED_KINDS: readonly BaseItemKind[] = ['Person', 'Genre', 'MusicGenre', 'Studio', 'MusicArtist'];

/** All items of one server, with the look-ups that lists need. */
export class Library {
  readonly items = new Map<string, Item>();
  /** Rises with every change, so that ordered lists can be kept. */
  version = 0;
  #children = new Map<string, Item[]>();
  #kinds = new Map<BaseItemKind, Item[]>();
  #named = new Map<string, Item>();

  get(id: string | null | undefined): Item | undefined {
    return id ? this.items.get(id) : undefined;
  }

  add(item: Item): Item {
    this.items.set(item.id, item);
    push(this.#kinds, item.type, item);
    if (item.parentId) push(this.#children, item.parentId, item);
    if (NAMED_KINDS.includes(item.type)) this.#named.set(nameKey(item.type, item.name), item);
    this.version++;
    return item;
  }

  remove(id: string): Item[] {
    const item = this.items.get(id);
    if (!item) return [];
    // Only what lies in it goes along, not what a playlist or collection lists.
    const inside = [...(this.#children.get(id) ?? [])];
    const gone = [item, ...inside.flatMap((child) => this.remove(child.id))];
    this.items.delete(id);
    drop(this.#kinds.get(item.type), item);
    if (item.parentId) drop(this.#children.get(item.parentId), item);
    this.version++;
    return gone;
  }

  /** To be called after members of an item were changed in place. */
  touch() {
    this.version++;
  }

  ofKind(kind: BaseItemKind): readonly Item[] {
    return this.#kinds.get(kind) ?? [];
  }

  named(kind: BaseItemKind, name: string): Item | undefined {
    return this.#named.get(nameKey(kind, name));
  }

  /** What lies directly in a folder, or is listed by a collection or playlist. */
  children(id: string): readonly Item[] {
    const entries = this.items.get(id)?.entries;
    if (entries) return entries.flatMap((entry) => this.items.get(entry) ?? []);
    return this.#children.get(id) ?? [];
  }

  /** Everything below a folder, the folder itself left out. */
  below(id: string): Item[] {
    const found: Item[] = [];
    const walk = (parent: string) => {
      for (const child of this.children(parent)) {
        found.push(child);
        if (child.folder) walk(child.id);
      }
    };
    walk(id);
    return found;
  }

  /** What can be played below an item; the item itself when it is no folder. */
  playable(item: Item): Item[] {
    if (item.type === 'MusicArtist')
      return this.ofKind('Audio').filter(
        (song) => song.artists?.includes(item.name) || song.albumArtist === item.name,
      );
    if (item.type === 'Genre' || item.type === 'MusicGenre')
      return [...this.ofKind('Movie'), ...this.ofKind('Episode'), ...this.ofKind('Audio')].filter((found) =>
        found.genres?.includes(item.name),
      );
    return item.folder ? this.below(item.id).filter((found) => !found.folder && !found.missing) : [item];
  }
}

const nameKey = (kind: BaseItemKind, name: string) => `${kind} ${plain(name)}`;

const push = <K>(map: Map<K, Item[]>, key: K, item: Item) => {
  const list = map.get(key);
  if (list) list.push(item);
  else map.set(key, [item]);
};

const drop = (list: Item[] | undefined, item: Item) => {
  const at = list?.indexOf(item) ?? -1;
  if (at >= 0) list?.splice(at, 1);
};
