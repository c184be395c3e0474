// Watches a player that was told to play: some stay silent until they are told again.

const START_KICK_DELAY_MS = 800;
const START_MAX_KICKS = 3;
const START_WATCH_MS = 180_000;
const START_STALL_KICK_MS = 3000;

/** `finished`: the last track of the playlist has just ended. */
export type DeckStatus = { playing: boolean; buffering: boolean; loaded: boolean; finished: boolean };

/** The watch over one load. Times in milliseconds; `readyAt`: when the player was first seen loaded. */
export type StartWatch = { token: number; kicks: number; since: number; readyAt: number | null };
export type StartVerdict = 'started' | 'give-up' | 'kick' | 'wait';

const stalls = ({ playing, buffering, loaded }: DeckStatus) => loaded && buffering && !playing;

export function startVerdict(
  { kicks, since, readyAt }: StartWatch,
  status: DeckStatus,
  now: number,
): StartVerdict {
  const { playing, buffering, loaded, finished } = status;
  if (playing && !buffering) return 'started';
  if (finished || kicks >= START_MAX_KICKS || now - since > START_WATCH_MS) return 'give-up';
  if (loaded && !playing && !buffering) return 'kick';
  return stalls(status) && readyAt !== null && now - readyAt >= START_STALL_KICK_MS ? 'kick' : 'wait';
}

/** After how many milliseconds to look again; null when the next status will tell. */
export function startCheckIn(
  { readyAt }: StartWatch,
  status: DeckStatus,
  verdict: StartVerdict,
  now: number,
): number | null {
  if (verdict === 'kick') return START_KICK_DELAY_MS;
  if (verdict !== 'wait' || !stalls(status) || readyAt === null) return null;
  return Math.max(0, readyAt + START_STALL_KICK_MS - now);
}

/** "lost": the system took the sound away. For the log only. */
export type FocusPhase = 'idle' | 'playing' | 'lost';

export function transition(phase: FocusPhase, event: 'play' | 'pause' | DeckStatus): FocusPhase {
  if (event === 'play') return 'playing';
  if (event === 'pause') return phase === 'playing' ? 'idle' : phase;
  if (phase === 'idle') return 'idle';
  const { playing, buffering, loaded, finished } = event;
  if (phase === 'lost') return playing ? 'playing' : 'lost';
  if (finished) return 'idle';
  return playing || buffering || !loaded ? 'playing' : 'lost';
}
