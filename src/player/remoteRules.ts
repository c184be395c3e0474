import type { TvKeyName } from '@/tvfocus/keys';
import type { Side } from './tapZones';

// What the remote's keys mean to the full-screen player. Times in milliseconds, places in seconds.

/** A double press of left or right seeks this far. */
export const DOUBLE_PRESS_SEEK = 10;

export type PlayerAction =
  | { type: 'seek'; seconds: number }
  | { type: 'skip'; direction: 'back' | 'forward' }
  | { type: 'wake' | 'togglePlay' | 'play' | 'pause' | 'close' | 'none' };

const ACTIONS: Record<TvKeyName, PlayerAction> = {
  left: { type: 'wake' },
  right: { type: 'wake' },
  up: { type: 'wake' },
  down: { type: 'wake' },
  playPause: { type: 'togglePlay' },
  play: { type: 'play' },
  pause: { type: 'pause' },
  rewind: { type: 'skip', direction: 'back' },
  fastForward: { type: 'skip', direction: 'forward' },
  back: { type: 'close' },
  // The focused control hears it.
  select: { type: 'none' },
  channelUp: { type: 'none' },
  channelDown: { type: 'none' },
};

/** `seeks`: the press is the second of a double press that may seek. */
export function playerKeyAction(key: TvKeyName, seeks: boolean): PlayerAction {
  if (seeks && key === 'left') return { type: 'seek', seconds: -DOUBLE_PRESS_SEEK };
  if (seeks && key === 'right') return { type: 'seek', seconds: DOUBLE_PRESS_SEEK };
  return ACTIONS[key];
}

/** The part of the player that the remote's focus belongs to. */
export function playerFocusOwner(shown: {
  controlsVisible: boolean;
  promptShown: boolean;
  promptFocused: boolean;
  error: boolean;
}): 'controls' | 'prompt' | 'layer' {
  const { controlsVisible, promptShown, promptFocused, error } = shown;
  if (error) return 'controls';
  if (controlsVisible) return promptShown && promptFocused ? 'prompt' : 'controls';
  return promptShown ? 'prompt' : 'layer';
}

/** Where the remote's focus is while a list of live channels plays. */
export type LiveArea = 'hidden' | 'video' | 'buttons' | 'card';
export type LiveAction = { type: 'zap'; delta: 1 | -1 } | { type: 'toButtons' } | { type: 'wake' };

/** Null leaves the key to what it means elsewhere. */
export function liveKeyAction(key: TvKeyName, area: LiveArea): LiveAction | null {
  if (key === 'channelUp' || (key === 'up' && area !== 'buttons')) return { type: 'zap', delta: 1 };
  if (key === 'channelDown' || (key === 'down' && area !== 'buttons')) return { type: 'zap', delta: -1 };
  const isSide = key === 'left' || key === 'right';
  if (isSide && area === 'card') return { type: 'toButtons' };
  return isSide || key === 'rewind' || key === 'fastForward' ? { type: 'wake' } : null;
}

export type SeekFeedback = { side: Side; seconds: number; key: number };

/** Seeks to one side add up. Each gets a key of its own, so that its bubble shows anew. */
export function stackFeedback(previous: SeekFeedback | null, side: Side, seconds: number): SeekFeedback {
  const before = previous?.side === side ? previous.seconds : 0;
  return { side, seconds: before + Math.abs(seconds), key: (previous?.key ?? 0) + 1 };
}

// Moving along the seek bar press by press

/** The target is taken this long after its last step. */
export const SCRUB_COMMIT_MS = 800;
const SCRUB_RUN_MS = 600;
const SCRUB_MIN_GAP_MS = 140;

/** Presses in one direction that follow each other closely. `applied`: when the last one moved the target. */
export type ScrubRun = { dir: -1 | 0 | 1; start: number; at: number; applied: number };
export const NO_RUN: ScrubRun = { dir: 0, start: 0, at: 0, applied: 0 };

export function nextRun(run: ScrubRun, dir: -1 | 1, now: number): { run: ScrubRun; apply: boolean } {
  const gap = now - run.at;
  if (dir !== run.dir || gap < 0 || gap > SCRUB_RUN_MS)
    return { run: { dir, start: now, at: now, applied: now }, apply: true };
  const apply = now - run.applied >= SCRUB_MIN_GAP_MS;
  return { run: { ...run, at: now, applied: apply ? now : run.applied }, apply };
}

/** The longer the run, the larger its steps. */
function scrubStep(runMs: number): number {
  if (runMs < 1500) return 10;
  return runMs < 4000 ? 30 : 60;
}

export function scrubTarget(from: number, run: ScrubRun, duration: number): number {
  const target = Math.max(0, from + run.dir * scrubStep(run.at - run.start));
  return duration > 0 ? Math.min(target, duration) : target;
}
