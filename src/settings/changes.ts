import { storage } from '@/accounts/stores';
import { onAppState } from '@/platform/appState';

/** So many small keys cost more than they save. */
const MAX_CHANGES = 300;

/**
 * A long list is kept as one text, which takes long to write. What changes in it goes to small keys beside the text, one
 * for each part, until the text is written anew: when the app is left, or when they have become too many.
 */
export class Changes {
  /** The small keys of a text carry its number: those of the one before count no more, whatever is left of them. */
  private number = 0;
  /** The text's length tells whether an earlier version of the app has written it since. Null: there is no text yet. */
  private length: number | null = null;
  /** Parts by id, each with the number of its key. */
  private readonly places = new Map<string, number>();

  /** `writeText` gives what it wrote; null when the device refused. */
  constructor(
    private readonly key: string,
    private readonly writeText: () => string | null,
  ) {
    onAppState((state) => {
      if (state !== 'active') this.settle();
    });
  }

  /** What changed since the text was written: ids with their parts, null for one that went. */
  read(text: string | undefined): [id: string, part: unknown][] {
    const [number = 0, length] = (storage.getString(this.key) ?? '').split(' ').map(Number);
    this.number = number;
    this.length = text?.length ?? null;
    const parts: [string, unknown][] = [];
    for (let place = 0; ; place++) {
      const stored = storage.getString(this.keyAt(place));
      if (stored === undefined) break;
      const [id, part] = JSON.parse(stored) as [string, unknown];
      this.places.set(id, place);
      parts.push([id, part]);
    }
    if (length === this.length) return parts;
    this.forget();
    return [];
  }

  /** Parts as JSON, by id. False when the device refuses. */
  put(parts: readonly [id: string, part: string][]): boolean {
    if (this.length === null || this.places.size + parts.length > MAX_CHANGES) return this.writeAll();
    try {
      if (!this.places.size) storage.set(this.key, `${this.number} ${this.length}`);
      for (const [id, part] of parts) {
        const place = this.places.get(id) ?? this.places.size;
        storage.set(this.keyAt(place), `[${JSON.stringify(id)},${part}]`);
        this.places.set(id, place);
      }
      return true;
    } catch {
      return false;
    }
  }

  /** Writes the text if there are changes beside it. */
  settle(): boolean {
    return !this.places.size || this.writeAll();
  }

  /** For changes that must be there together or not at all. */
  writeAll(): boolean {
    const text = this.writeText();
    if (text === null) return false;
    this.length = text.length;
    this.forget();
    return true;
  }

  private keyAt = (place: number) => `${this.key}.${this.number}.${place}`;

  private forget(): void {
    const keys = [...this.places.values()].map(this.keyAt);
    this.places.clear();
    if (!keys.length) return;
    this.number += 1;
    try {
      storage.set(this.key, `${this.number} ${this.length}`);
      for (const key of keys) storage.remove(key);
    } catch {
      // They tell no more than the text does.
    }
  }
}
