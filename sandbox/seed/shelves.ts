import type { BaseItemKind, CollectionType } from '@jellyfin/sdk/lib/generated-client/models';
import type { Look } from '../art/look';
import { md5 } from '../jellyfin/ids';
import type { Library } from '../jellyfin/library';
import type { Credit, Item } from '../jellyfin/model';
import { sortNameOf } from '../jellyfin/names';
import { PEOPLE, ROLES, STUDIOS, TAGS } from './people';
import { type Chance, chance } from './random';

/** The day on which everything seeded happened; fixed, so that each start gives the same lists. */
export const SEED_DAY = Date.UTC(2025, 5, 1, 20);
export const DAY = 24 * 60 * 60 * 1000;

/** Puts items on a server's shelves; ids follow from the server's key and the item's place. */
export class Shelves {
  constructor(
    readonly library: Library,
    readonly serverKey: string,
  ) {}

  id(path: string) {
    return md5(`${this.serverKey} ${path}`);
  }

  /** Takes the record as it is given, without a copy: there can be a hundred thousand. */
  add(path: string, item: Omit<Item, 'id' | 'sortName'> & { id?: string; sortName?: string }): Item {
    item.id ??= this.id(path);
    item.sortName ??= sortNameOf(item.name);
    return this.library.add(item as Item);
  }

  view(name: string, collectionType: CollectionType | undefined, look: Look): Item {
    return this.add(`view ${name}`, {
      type: 'CollectionFolder',
      name,
      collectionType,
      mediaType: 'Unknown',
      folder: true,
      added: SEED_DAY - 900 * DAY,
      art: { style: 'library', look, seed: name, title: name, has: ['Primary'] },
    });
  }

  /** A person, genre or artist, made when first named. */
  named(kind: BaseItemKind, name: string, look: Look = 'sky dusk', more: Partial<Item> = {}): Item {
    const known = this.library.named(kind, name);
    if (known) return known;
    const style = kind === 'Person' ? 'person' : kind === 'MusicArtist' ? 'artist' : 'genre';
    // One person in nine has no picture, as on real servers.
    const pictured = kind !== 'Person' || chance(name).next() > 0.11;
    return this.add(`${kind} ${name}`, {
      type: kind,
      name,
      sortName: kind === 'Person' ? name : sortNameOf(name),
      mediaType: 'Unknown',
      folder: kind === 'MusicArtist',
      added: SEED_DAY - 800 * DAY,
      art:
        pictured && kind !== 'Studio'
          ? { style, look, seed: name, title: name, has: ['Primary'] }
          : undefined,
      ...more,
    });
  }

  genres(text: string, kind: 'Genre' | 'MusicGenre', look: Look): string[] {
    const names = text.split(', ');
    for (const name of names) this.named(kind, name, look);
    return names;
  }

  credits(luck: Chance, cast: number): Credit[] {
    const crew = (name: string, kind: 'Director' | 'Writer'): Credit => ({
      id: this.named('Person', name).id,
      name,
      kind,
    });
    const roles = luck.some(ROLES, cast);
    return [
      ...luck.some(PEOPLE, cast).map(
        (name, at): Credit => ({
          id: this.named('Person', name).id,
          name,
          kind: 'Actor',
          role: roles[at],
        }),
      ),
      crew(luck.pick(PEOPLE.slice(0, 12)), 'Director'),
      crew(luck.pick(PEOPLE.slice(12, 24)), 'Writer'),
    ];
  }

  extras(luck: Chance) {
    return { tags: luck.some(TAGS, 4), studios: [luck.pick(STUDIOS)] };
  }
}
