import { storage } from '@/accounts/stores';
import { diag, shortId } from '@/basics/diag';
import { wait } from '@/basics/wait';
import { createGate, createSerialRunner } from '@/net/gates';
import { newPlaySessionId, PCM_BYTES_PER_SECOND } from '@/playback/songStream';
import { Changes } from '@/settings/changes';
import { analyseBeats } from './beats';
import { fetchPcm } from './fetchPcm';
import {
  type AutomixCache,
  cacheGet,
  cachePut,
  changedSong,
  pieceOf,
  readCache,
  type SongBeats,
  type SongPart,
} from './pieces';
import { Slicer } from './slicer';
import { readWav } from './wav';

const PIECE_S = 45;
const HEADER_BYTES = 4096;
const FETCH = { maxBytes: HEADER_BYTES + PIECE_S * PCM_BYTES_PER_SECOND, timeoutMs: 20_000 };
const CACHE_KEY = 'audio.automix.v2';
const OLD_CACHE_KEYS = ['audio.automix.v1'];

export type AutomixSource = {
  /** Server and user id, joined by ":". */
  account: string;
  /** The address of the sound from that second on. */
  url(itemId: string, startSeconds: number, playSessionId: string): string;
  /** Ends the server's conversion. */
  stop(playSessionId: string): Promise<unknown>;
};
export type AutomixSong = { itemId: string; duration: number };
type Wish = { source: AutomixSource; song: AutomixSong; part: SongPart };

const round = (value: number | undefined, digits: number) =>
  value === undefined ? null : Number(value.toFixed(digits));

/** Finds out where the beats of coming songs lie, one part at a time, as long as somebody wants them. */
export class AutomixAnalyses {
  private cache: AutomixCache | null = null;
  private readonly changes = new Changes('audio.automix.changes', () => this.write());
  private wishes: Wish[] = [];
  /** Not tried again while the app runs. */
  private readonly failed = new Set<string>();
  private readonly listeners = new Set<() => void>();
  private readonly gate = createGate();
  private readonly runner = createSerialRunner(() => this.drain());

  beats(account: string, itemId: string): SongBeats | null {
    return cacheGet(this.songs(), account, itemId);
  }

  /** The newest wish replaces those not yet begun. */
  want(source: AutomixSource, playing: AutomixSong | null, next: AutomixSong | null): void {
    this.wishes = [
      ...(playing ? [{ source, song: playing, part: 'outro' as const }] : []),
      ...(next ? [{ source, song: next, part: 'intro' as const }] : []),
    ].filter((wish) => !this.isKnown(wish) && !this.failed.has(this.keyOf(wish)));
    if (this.wishes.length) this.runner.request().catch(() => {});
  }

  /** Another account: what is under way is forgotten. */
  reset(): void {
    this.wishes = [];
    this.runner.reset();
    this.gate.cancel();
  }

  onChange(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  }

  private songs(): AutomixCache {
    if (!this.cache) {
      for (const key of OLD_CACHE_KEYS) storage.remove(key);
      const text = storage.getString(CACHE_KEY);
      this.cache = readCache(text, this.changes.read(text));
    }
    return this.cache;
  }

  private write(): string | null {
    const text = JSON.stringify(this.songs());
    try {
      storage.set(CACHE_KEY, text);
      return text;
    } catch {
      return null;
    }
  }

  private keyOf = ({ source, song, part }: Wish) => [source.account, song.itemId, part].join('|');
  private isKnown = ({ source, song, part }: Wish) =>
    this.beats(source.account, song.itemId)?.[part] !== undefined;

  private async drain(): Promise<void> {
    const token = this.gate.begin();
    const stopped = () => !this.gate.current(token);
    // What is wanted after a reset belongs to the next run.
    while (this.wishes.length && !stopped()) await this.analyse(this.wishes.shift() as Wish, stopped);
  }

  private async analyse(wish: Wish, stopped: () => boolean): Promise<void> {
    if (this.isKnown(wish)) return;
    const { source, song, part } = wish;
    const item = shortId(song.itemId);
    const begun = Date.now();
    const start = part === 'outro' ? Math.max(0, song.duration - PIECE_S) : 0;
    const session = newPlaySessionId();
    const bytes = await fetchPcm(source.url(song.itemId, start, session), FETCH);
    if (part === 'intro') source.stop(session).catch(() => {});
    const slices = { pause: wait, stopped };
    const sound = bytes && (await readWav(bytes, new Slicer(slices)));
    if (stopped()) return;
    if (!sound) {
      this.failed.add(this.keyOf(wish));
      diag('mix', 'analyse-failed', { part, item, fetched: !!bytes?.length });
      return;
    }
    const fetched = Date.now();
    const found = await analyseBeats(sound.samples, sound.sampleRate, slices);
    if (stopped()) return;
    const piece = found && pieceOf(found, start);
    const place = { account: source.account, itemId: song.itemId, part };
    this.cache = cachePut(this.songs(), place, piece, Date.now());
    this.changes.put([changedSong(this.cache, place)]);
    diag('mix', 'analysed', {
      part,
      item,
      bpm: round(piece?.bpm, 2),
      confidence: round(piece?.confidence, 2),
      quiet: round(piece?.quietStart, 1),
      full: round(piece?.fullStart, 1),
      kb: Math.round((bytes?.length ?? 0) / 1024),
      fetchMs: fetched - begun,
      ms: Date.now() - fetched,
    });
    for (const listener of [...this.listeners]) listener();
  }
}

let analyses: AutomixAnalyses | null = null;
export function automix(): AutomixAnalyses {
  analyses ??= new AutomixAnalyses();
  return analyses;
}
