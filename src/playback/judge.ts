import { describeError, isFromGateway } from '@/accounts/errors';

// What becomes of a title that doesn't play: the same rules for films, channels and songs.

export type Trouble = {
  /**
   * `title`: the stream broke, and it may be the title's fault. `line`: the request for it was lost. `slow`: nobody
   * answered in time. `refused`: the answer is no, and stays so.
   */
  cause: 'title' | 'line' | 'slow' | 'refused';
  /** Whoever sends the title answers, asked after it broke. */
  answers: boolean;
  /** It has played well, or takes the place of one that did. */
  wasWell: boolean;
  /** How often it was asked for again since then. */
  tries: number;
  /** How many titles in a row have been passed over; null where the next one is no help. */
  passedOver: number | null;
};

export type Verdict =
  | { does: 'again'; afterMs: number; tries: number }
  /** Until the line is back. */
  | { does: 'wait' }
  | { does: 'next' }
  | { does: 'stop' };

/**
 * A line is back after a moment, and a provider may count a connection for some seconds after it was closed. Together
 * they stay below the time after which nobody waits any more.
 */
const PAUSES_MS = [0, 1000, 2000, 4000, 15_000, 30_000, 45_000];
/**
 * Whoever has waited for a slow answer, or picked what doesn't play, hears of it at once. Later tries come behind the word
 * that says so.
 */
const FIRST_BEHIND_WORD = 4;
/** Where something else can play, few tries are enough. */
const MOST_BEFORE_NEXT = 2;
/** If none of so many plays, it isn't them. */
const MOST_PASSED_OVER = 3;

export function judge({ cause, answers, wasWell, tries, passedOver }: Trouble): Verdict {
  if (!answers) return { does: 'wait' };
  const mayPass = passedOver !== null && passedOver < MOST_PASSED_OVER;
  const isTold = cause === 'slow' || (cause === 'title' && !wasWell);
  const at = isTold ? Math.max(tries, FIRST_BEHIND_WORD) : tries;
  const isOver = cause === 'refused' || (mayPass && at >= MOST_BEFORE_NEXT);
  const afterMs = isOver ? undefined : PAUSES_MS[at];
  if (afterMs !== undefined) return { does: 'again', afterMs, tries: at + 1 };
  return { does: mayPass ? 'next' : 'stop' };
}

/** Of a request for a title's stream that failed. */
export function causeOf(failure: unknown): Trouble['cause'] {
  const { kind, status } = describeError(failure);
  if (kind === 'timeout') return 'slow';
  // A proxy answers for a server that starts anew.
  if (kind === 'offline' || kind === 'unreadable' || isFromGateway(status)) return 'line';
  return kind === 'server' ? 'title' : 'refused';
}
