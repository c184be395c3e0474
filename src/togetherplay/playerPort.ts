import type { ControlAction } from '@/playback/groupGates';
import type { DriftOptions } from '@/together/timeline';
import type { SharedQueue } from '@/together/wire';

/**
 * How a group drives the player of this device, past the controls that the group itself has taken over. It tells when the
 * player loads, and when somebody else started or paused it: the lock screen, headphones.
 */
export type PlayerPort = {
  /** In seconds. */
  position(): number;
  /** Whether the port holds its player to be playing. */
  isPlaying(): boolean;
  /** Believes the player again. */
  resync?(): void;
  /** Loads for longer than a moment. */
  isBuffering(): boolean;
  play(): void;
  pause(): void;
  seek(seconds: number): void;
  /** `shown`: the group's own speed, which screens name while this player is a little faster or slower. */
  setRate(rate: number, shown?: number): void;
  /** The key of the queue entry that plays, where there is a queue. */
  track?(): string | null;
  /** What this player needs in place of the usual corrections. */
  drift?: DriftOptions;
  /** Returns what ends it. */
  onBuffering(listener: (buffering: boolean) => void): () => void;
  dispose(): void;
};

/** What a host shares of its music. */
export type QueueBinding = {
  snapshot(): SharedQueue;
  track(): string | null;
  onTrack(listener: (key: string) => void): () => void;
  onQueue(listener: () => void): () => void;
  /** `play`: goes on playing after the move. */
  apply(action: ControlAction, play: boolean): void;
  dispose(): void;
};
