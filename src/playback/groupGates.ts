import { create } from 'zustand';
import type { PlayRequest } from './players';
import { usePlayerStore } from './store';

// Where people who watch together take the player over. Everything here is empty while nobody does.

/** A step of the controls, offered to the group before it is done here. */
export type ControlAction =
  | { action: 'play' | 'pause' | 'next' | 'previous' }
  | { action: 'seek'; position: number }
  | { action: 'rate'; rate: number }
  | { action: 'jump'; key: string }
  | { action: 'shuffle'; on: boolean }
  | { action: 'repeat'; mode: 'off' | 'all' | 'one' };

export type GroupRouter = {
  /** The request to play on this device; null when the group took it. */
  route(request: PlayRequest, reason: 'user' | 'next'): PlayRequest | null;
  /** Whether this device goes on to the next title by itself. */
  autoplay(): boolean;
  /** Why the queue can't be edited here. */
  queueLock(): string | null;
};

let router: GroupRouter | null = null;
export const playRouter = {
  get active() {
    return router !== null;
  },
  set(next: GroupRouter | null) {
    router = next;
  },
  route: (request: PlayRequest, reason: 'user' | 'next'): PlayRequest | null =>
    router ? router.route(request, reason) : request,
  autoplay: (): boolean => router?.autoplay() ?? true,
  queueLock: (): string | null => router?.queueLock() ?? null,
};

/** Whether the group wants playback to run; null outside group play. */
const useGroupPlaying = create<{ playing: boolean | null }>()(() => ({ playing: null }));
const setGroupPlaying = (playing: boolean | null) => {
  if (useGroupPlaying.getState().playing !== playing) useGroupPlaying.setState({ playing });
};

/** By then a group has jumped, or won't. */
const JUMPS_WITHIN_MS = 1500;
/** Where a group was asked to jump to a moment ago. */
const useJump = create<{ to: number | null }>()(() => ({ to: null }));
let forgetting: ReturnType<typeof setTimeout> | undefined;
function noteJump(to: number | null): void {
  clearTimeout(forgetting);
  if (to !== null) forgetting = setTimeout(() => noteJump(null), JUMPS_WITHIN_MS);
  useJump.setState({ to });
}

let handler: ((action: ControlAction) => boolean) | null = null;
export const controlGate = {
  get active() {
    return handler !== null;
  },
  set(next: typeof handler) {
    handler = next;
    noteJump(null);
    if (!next) setGroupPlaying(null);
  },
  /** True when the group took the step: it must not be done here. */
  intercept(action: ControlAction): boolean {
    const isTaken = handler?.(action) ?? false;
    if (isTaken && action.action === 'seek') noteJump(action.position);
    return isTaken;
  },
  /** Where this device wants the title to be: a jump that the group was asked for counts already. */
  placeFor: (position: number): number => useJump.getState().to ?? position,
  /** Null while this device's own player says it. */
  setPlaying: (playing: boolean | null) => setGroupPlaying(handler ? playing : null),
};

const useQueueLock = create<{ lock: string | null }>()(() => ({ lock: null }));
/** Holds why the queue can't be edited while the group plays one. */
export const queueGate = {
  get locked() {
    return useQueueLock.getState().lock;
  },
  set: (lock: string | null) => useQueueLock.setState({ lock }),
};
export const useQueueLocked = (): string | null => useQueueLock(({ lock }) => lock);

export const inGroupPlay = (): boolean => playRouter.active || controlGate.active;

/** Whether group play lets the next title start by itself here: only one member may bring it. */
export const groupAutoplays = (): boolean =>
  playRouter.active ? playRouter.autoplay() : !controlGate.active;

export const togglePauses = (playing: boolean): boolean => useGroupPlaying.getState().playing ?? playing;

export const useInGroupPlay = (): boolean => useGroupPlaying(({ playing }) => playing !== null);

/** Where a seek bar's thumb stands. A group jumps a moment after it was asked: the thumb doesn't go back until then. */
export function useShownPosition(): number {
  const position = usePlayerStore((state) => state.position);
  return useJump(({ to }) => to) ?? position;
}

/** Whether the play button shows "pause". */
export function useShowsPause(): boolean {
  const group = useGroupPlaying((state) => state.playing);
  const playing = usePlayerStore((state) => state.playing);
  return group ?? playing;
}
