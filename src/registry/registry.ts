export type Entry = { id: string; order?: number };

export type Registry<E extends Entry> = {
  /** An entry replaces the one of its id. Returns what takes this very entry away again. */
  register(entry: E): () => void;
  /** In order; the same list until something changes. */
  list(): readonly E[];
  subscribe(listener: () => void): () => void;
};

const DEFAULT_ORDER = 100;

/** A list to which any part of the app adds its entries. */
export function createRegistry<E extends Entry>(): Registry<E> {
  let entries: readonly E[] = [];
  const listeners = new Set<() => void>();
  const change = (next: readonly E[]) => {
    entries = next;
    for (const listener of [...listeners]) listener();
  };
  return {
    register(entry) {
      change(
        [...entries.filter(({ id }) => id !== entry.id), entry].sort(
          (a, b) => (a.order ?? DEFAULT_ORDER) - (b.order ?? DEFAULT_ORDER),
        ),
      );
      return () => change(entries.includes(entry) ? entries.filter((other) => other !== entry) : entries);
    },
    list: () => entries,
    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
}
