import { wait } from '@/basics/wait';
import type { StoredAnswer } from '@/platform/fetchPieces';
import { type LogLine, LogText } from './logText';

export const MOST_FOUND = 2000;
/** So much is searched before everything else gets a turn. */
const SEARCH_BYTES = 262_144;
const TURN_MS = 100;

export type LogState = {
  text: LogText | null;
  /** Of the file, as far as it is loaded. */
  lines: number;
  bytes: number;
  size: number;
  isWhole: boolean;
  isLoading: boolean;
  /** How much has come from the server, until all of it is here. */
  received: number;
  error: unknown;
  /** What the lines are searched for; empty for no search. */
  query: string;
  found: readonly LogLine[];
  /** More may be found yet. */
  isSearching: boolean;
};

const NOTHING: LogState = {
  text: null,
  lines: 0,
  bytes: 0,
  size: 0,
  isWhole: false,
  isLoading: false,
  received: 0,
  error: null,
  query: '',
  found: [],
  isSearching: false,
};

type OpenLog = (signal: AbortSignal, onBytes: (count: number) => void) => Promise<StoredAnswer>;

/** One open log: brought from the server as a whole, then known part by part, as far as somebody reads on. */
export class LogReader {
  #state = NOTHING;
  #listeners = new Set<() => void>();
  #gone = new AbortController();
  #searchedTo = 0;

  constructor(readonly open: OpenLog) {}

  readonly state = (): LogState => this.#state;
  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  #set(patch: Partial<LogState>): void {
    this.#state = { ...this.#state, ...patch };
    for (const listener of [...this.#listeners]) listener();
  }

  #show(text: LogText): void {
    const { lines, bytes, isWhole, stored } = text;
    this.#set({ text, lines, bytes, isWhole, size: stored.size });
    void this.#searchOn();
  }

  async #opened(): Promise<StoredAnswer> {
    const { signal } = this.#gone;
    const stored = await this.open(signal, (received) => this.#set({ received }));
    if (signal.aborted) stored.close();
    return stored;
  }

  /** Loads the next part, or all that is left. */
  async load(all = false): Promise<void> {
    if (this.#state.isLoading || this.#state.isWhole) return;
    this.#set({ isLoading: true, error: null });
    try {
      const { text: known } = this.#state;
      const text = known ?? new LogText(await this.#opened());
      if (known?.isAtEnd) known.goOnWith(await this.#opened());
      let shownAt = performance.now();
      do {
        await text.extend();
        if (performance.now() - shownAt < TURN_MS) continue;
        this.#show(text);
        await wait();
        shownAt = performance.now();
      } while (all && !text.isAtEnd && !this.#gone.signal.aborted);
      this.#show(text);
      // A server breaks off where it went on writing the file meanwhile.
      if (text.isAtEnd && !text.isWhole) throw new Error('The end of the log is missing.');
    } catch (error) {
      this.#set({ error });
    }
    this.#set({ isLoading: false });
  }

  search(query: string): void {
    if (query === this.#state.query) return;
    this.#searchedTo = 0;
    this.#set({ query, found: [] });
    void this.#searchOn();
  }

  /** Goes on with the lines that are new since the last look. */
  async #searchOn(): Promise<void> {
    if (this.#state.isSearching || !this.#hasToSearch()) return;
    this.#set({ isSearching: true });
    while (this.#hasToSearch()) {
      const { text, query, found } = this.#state;
      const pattern = new RegExp(query.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'gi');
      const more = await text?.search(pattern, this.#searchedTo, SEARCH_BYTES, MOST_FOUND - found.length);
      await wait();
      // Somebody typed on meanwhile.
      if (!more || this.#state.query !== query) continue;
      this.#searchedTo = more.next;
      if (more.found.length) this.#set({ found: [...found, ...more.found] });
    }
    this.#set({ isSearching: false });
  }

  #hasToSearch(): boolean {
    const { text, query, found } = this.#state;
    return (
      !!text &&
      query !== '' &&
      found.length < MOST_FOUND &&
      this.#searchedTo < text.lines &&
      !this.#gone.signal.aborted
    );
  }

  close(): void {
    this.#gone.abort();
    this.#state.text?.stored.close();
  }
}
