import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSessionStore } from '@/accounts/session';
import { storage } from '@/accounts/stores';
import { isSong } from '@/api/itemTypes';
import { secondsToTicks, ticksToSeconds } from '@/api/ticks';
import { isObject } from '@/basics/guards';
import { isPlaceToKeep } from '@/playback/longPlace';
import { keepText } from '@/settings/keep';
import { isLongFormItem } from './longForm';

// Where audiobooks and other long recordings were left, on this device.

const KEY = 'audio.positions';
export const MAX_POSITIONS = 400;

/** Seconds; `at` in milliseconds since 1970; `owner`: the account that listened. */
export type PositionEntry = { seconds: number; duration: number; at: number; owner?: string };

/** Where to go on, of this device's place and the server's; 0 for the beginning. */
export function resumeSeconds(entry: PositionEntry | null, serverSeconds: number, duration: number): number {
  const furthest = Math.max(entry?.seconds ?? 0, serverSeconds);
  return isPlaceToKeep(furthest, duration) ? furthest : 0;
}

type TextStore = { getString(key: string): string | undefined; set(key: string, text: string): void };

export class PositionStore {
  private entries: Map<string, PositionEntry> | null = null;

  constructor(
    private readonly store: TextStore,
    readonly owner: () => string | undefined,
  ) {}

  all(): Map<string, PositionEntry> {
    this.entries ??= this.read();
    return this.entries;
  }
  private read(): Map<string, PositionEntry> {
    try {
      const saved: unknown = JSON.parse(this.store.getString(KEY) ?? '');
      return new Map(isObject(saved) ? (Object.entries(saved) as [string, PositionEntry][]) : []);
    } catch {
      return new Map();
    }
  }

  get(itemId: string): PositionEntry | null {
    const entry = this.all().get(itemId);
    return entry && (!entry.owner || entry.owner === this.owner()) ? entry : null;
  }

  save(itemId: string, seconds: number, duration: number, at = Date.now()): void {
    if (!isPlaceToKeep(seconds, duration)) {
      this.forget(itemId);
      return;
    }
    const entries = this.all();
    const owner = this.owner();
    entries.set(itemId, { seconds, duration, at, ...(owner && { owner }) });
    const excess = entries.size - MAX_POSITIONS;
    const oldestFirst = excess > 0 ? [...entries].sort(([, a], [, b]) => (a.at || 0) - (b.at || 0)) : [];
    for (const [id] of oldestFirst.slice(0, Math.max(0, excess))) entries.delete(id);
    this.write();
  }

  forget(itemId: string): void {
    if (this.get(itemId) && this.all().delete(itemId)) this.write();
  }

  private write(): void {
    this.store.set(KEY, JSON.stringify(Object.fromEntries(this.all())));
  }
}

const kept: TextStore = { getString: (key) => storage.getString(key), set: keepText };

export const positions = new PositionStore(kept, () => {
  const { session } = useSessionStore.getState();
  return session ? `${session.serverId}:${session.userId}` : undefined;
});

export const resumeSecondsOf = (item: BaseItemDto): number =>
  resumeSeconds(
    positions.get(item.Id ?? ''),
    ticksToSeconds(item.UserData?.PlaybackPositionTicks),
    ticksToSeconds(item.RunTimeTicks),
  );

/** Which of its files a book goes on with: the one that was heard last, or the next when that was heard out. */
export function placeInBook(files: readonly BaseItemDto[]): number {
  if (files.every(({ UserData }) => UserData?.Played)) return 0;
  const times = files.map(({ Id = '', UserData }) =>
    Math.max(positions.get(Id)?.at ?? 0, Date.parse(UserData?.LastPlayedDate ?? '') || 0),
  );
  const last = times.indexOf(Math.max(...times));
  return files[last]?.UserData?.Played ? (last + 1) % files.length : last;
}

/** Where an audiobook or another long recording was left; null for anything else. */
export function audioResumeTicks(item: BaseItemDto): number | null {
  if (!item.Id || !isSong(item) || !isLongFormItem(item)) return null;
  return secondsToTicks(resumeSecondsOf(item)) || null;
}
