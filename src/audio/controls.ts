import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { AudioPlayback } from '@/playback/players';
import type { AudioQueue, RepeatMode } from './queue';
import type { SleepTimer } from './sleepTimer';

/**
 * All that can be asked of the audio session, which `audioSession()` of session.ts gives. Screens outside of the music
 * player use `activePlayback` and `player` instead, which don't load it.
 */
export type AudioControls = AudioPlayback & {
  /** To the chapter's start or the one before it; without chapters like `previous` and `next`. */
  chapterStep(direction: -1 | 1): void;
  toggleShuffle(): void;
  cycleRepeat(): void;
  /** An audiobook's speed is remembered, that of music isn't. */
  setRate(rate: number): void;
  setSleep(timer: SleepTimer): void;
  /** "Autoplay similar music": off takes out what it added. */
  setAutoplay(on: boolean): void;

  // The queue. Entries are named by their key, places are those of `queue.entries`.

  jump(key: string): void;
  move(from: number, to: number): void;
  remove(key: string): void;
  /** Takes out all that is still to come. */
  clearQueue(): void;

  /** For the player's screen when it closes: what lies behind it may be old. */
  refreshLists(): void;
  /** Seconds left of the song; null while that isn't known. */
  remaining(): number | null;
  /** Calls with the key of each entry that starts. */
  onTrackChange(listener: (key: string) => void): () => void;

  // Where people listen together

  /** Silences this device while another one is heard for all. */
  setGroupMuted(muted: boolean): void;
  loadShared(shared: SharedQueue, start: { seconds: number; autoplay: boolean }): Promise<void>;
  updateShared(queue: AudioQueue, longForm: boolean, autoplay?: boolean): void;
  moveShared(key: string, seconds: number, autoplay?: boolean): Promise<void>;
  /** The queue plays on as this device's own. */
  leaveShared(): void;
  /** The controls as the group itself uses them: `controlGate` doesn't hear of them. */
  readonly direct: DirectControls;
};

/** The queue of a group. */
export type SharedQueue = GroupSource & { queue: AudioQueue; longForm: boolean };

export type GroupSource = {
  /** Where this device gets a song that another one shares; null: from the server. */
  addressOf(item: BaseItemDto): string | null;
  /** Whether this device tells the server what it plays. */
  reports: boolean;
};

export type DirectControls = {
  play(): void;
  pause(): void;
  seek(seconds: number): void;
  /** `shown`: what the listener chose, while the group makes this player a little faster or slower. */
  rate(rate: number, shown?: number): void;
  next(autoplay?: boolean): void;
  previous(autoplay?: boolean): void;
  jump(key: string, autoplay?: boolean): void;
  shuffle(on: boolean): void;
  repeat(mode: RepeatMode): void;
  readonly position: number;
  /** Key of the loaded entry. */
  readonly track: string | null;
};
