import { create } from 'zustand';
import type { Lyrics } from './lyrics';
import { type AudioQueue, emptyQueue } from './queue';
import { type SleepTimer, sleepOff } from './sleepTimer';

/**
 * What music screens read beside the player store, which holds the song that plays, its position, speed and mute.
 * Only the audio session writes it. `queueSections` of queue.ts says how the queue is shown.
 */
export type AudioState = {
  queue: AudioQueue;
  /** An audiobook, a podcast or the like: it keeps its place and its speed. */
  longForm: boolean;
  sleep: SleepTimer;
  /** When the song last went on from where it was left, in milliseconds since 1970. */
  resumedAt: number | null;
  lyrics: SongLyrics | null;
  /** "FLAC · 24/96" */
  format: string | null;
};

/** `itemId`: the song they belong to. */
export type SongLyrics =
  { itemId: string; status: 'loading' | 'none' } | { itemId: string; status: 'ready'; lyrics: Lyrics };

export const initialAudioState: AudioState = {
  queue: emptyQueue(),
  longForm: false,
  sleep: sleepOff,
  resumedAt: null,
  lyrics: null,
  format: null,
};

export const useAudioStore = create<AudioState>()(() => initialAudioState);
export const audioState = useAudioStore.getState;
export const setAudioState = (change: Partial<AudioState>) => useAudioStore.setState(change);
