import { type DownloadRecord, type DownloadState, FILE_MISSING } from './records';

// The life of a download. Every time comes with the event.

export type DownloadFailure = {
  /** For the user. */
  error: string;
  /** Nobody answered, or somebody else: it says nothing of the download, which is never given up for it. */
  isLost?: boolean;
  /** It went on from the bytes of an earlier try, and brought more. */
  isFurther?: boolean;
};

export type DownloadEvent =
  | { kind: 'start'; now: number }
  | { kind: 'progress'; bytesDone: number; bytesTotal: number | null; now: number }
  | { kind: 'pause' }
  | { kind: 'resume' }
  | { kind: 'complete'; bytes: number; now: number }
  | ({ kind: 'fail'; now: number } & DownloadFailure)
  /** The user's own; `autoRetry` is the one that comes by itself. */
  | { kind: 'retry' }
  | { kind: 'autoRetry'; now: number }
  | { kind: 'missing' }
  /** The extension's server still makes the file. `retryAfter` in seconds. */
  | { kind: 'prepare'; progress: number | null; retryAfter: number | null; now: number }
  | { kind: 'poll'; now: number };

export const MAX_AUTO_RETRIES = 4;
const RETRY_MS = 15_000;
const RETRY_MAX_MS = 1_800_000;
const PREPARE_LIMIT_MS = 1_800_000;
const PREPARE_RETRY_S = 4;
const PREPARE_RETRY_MIN_S = 2;
const PREPARE_RETRY_MAX_S = 60;
export const PREPARE_TOO_LONG = 'The server took too long to prepare this file. Try again later';

const SHORTEST_SAMPLE_S = 0.2;

const retryDelayMs = (attempts: number): number =>
  Math.min(RETRY_MAX_MS, RETRY_MS * 4 ** (Math.max(1, attempts) - 1));

const clampRetryAfter = (seconds: unknown): number =>
  typeof seconds === 'number' && Number.isFinite(seconds)
    ? Math.min(PREPARE_RETRY_MAX_S, Math.max(PREPARE_RETRY_MIN_S, seconds))
    : PREPARE_RETRY_S;

const ACTS_IN: Record<DownloadEvent['kind'], readonly DownloadState[]> = {
  start: ['queued'],
  progress: ['downloading'],
  pause: ['queued', 'downloading', 'preparing'],
  resume: ['paused'],
  complete: ['downloading', 'queued', 'paused'],
  fail: ['downloading', 'queued'],
  retry: ['failed'],
  autoRetry: ['failed'],
  missing: ['completed'],
  prepare: ['downloading', 'queued'],
  poll: ['preparing'],
};

/** Gives the very same record when the event means nothing to it. */
export function transition(record: DownloadRecord, event: DownloadEvent): DownloadRecord {
  if (!ACTS_IN[event.kind].includes(record.state)) return record;
  switch (event.kind) {
    case 'start': {
      const { now } = event;
      return { ...record, state: 'downloading', error: null, retryAt: null, progressAt: now, speed: 0 };
    }
    case 'progress':
      return {
        ...record,
        bytesDone: Math.max(0, event.bytesDone),
        bytesTotal: event.bytesTotal && event.bytesTotal > 0 ? event.bytesTotal : record.bytesTotal,
        speed: nextSpeed(record, event),
        progressAt: event.now,
      };
    case 'pause':
      return { ...withoutPrepare(record), state: 'paused', speed: 0, retryAt: null };
    case 'resume':
      return { ...record, state: 'queued' };
    case 'complete':
      return {
        ...record,
        state: 'completed',
        bytesDone: event.bytes,
        bytesTotal: event.bytes,
        speed: 0,
        attempts: 0,
        retryAt: null,
        error: null,
        completedAt: event.now,
      };
    case 'fail': {
      const { error, now, isLost, isFurther } = event;
      const attempts = isFurther ? 1 : record.attempts + 1;
      const retryAt = isLost || attempts <= MAX_AUTO_RETRIES ? now + retryDelayMs(attempts) : null;
      return { ...record, state: 'failed', attempts, error, speed: 0, retryAt };
    }
    case 'retry':
      return { ...withoutPrepare(record), state: 'queued', attempts: 0, retryAt: null, error: null };
    case 'autoRetry':
      return isDue(record, event.now) ? { ...record, state: 'queued', retryAt: null } : record;
    case 'missing':
      return {
        ...record,
        state: 'failed',
        error: FILE_MISSING,
        bytesDone: 0,
        speed: 0,
        attempts: 0,
        retryAt: null,
        completedAt: null,
        validator: null,
      };
    case 'prepare':
      return prepared(record, event);
    case 'poll':
      return record.retryAt === null || isDue(record, event.now)
        ? { ...record, state: 'queued', retryAt: null }
        : record;
  }
}

/** The user wants it once more: a failed one is tried again, a paused one goes on. */
export const askedAgain = (record: DownloadRecord): DownloadRecord =>
  transition(record, { kind: record.state === 'failed' ? 'retry' : 'resume' });

/** Nothing waits longer: then the clock was set back. */
const isDue = ({ retryAt }: DownloadRecord, now: number) =>
  retryAt !== null && (retryAt <= now || retryAt > now + RETRY_MAX_MS);

function withoutPrepare({ prepare, ...record }: DownloadRecord): DownloadRecord {
  return record;
}

type Of<Kind extends DownloadEvent['kind']> = Extract<DownloadEvent, { kind: Kind }>;

function nextSpeed({ speed, progressAt, bytesDone }: DownloadRecord, event: Of<'progress'>): number {
  const seconds = progressAt === null ? 0 : (event.now - progressAt) / 1000;
  const bytes = event.bytesDone - bytesDone;
  if (seconds <= SHORTEST_SAMPLE_S || bytes < 0) return speed;
  return speed === 0 ? bytes / seconds : 0.7 * speed + 0.3 * (bytes / seconds);
}

/** The limit counts from the first such answer, over all that follow. */
function prepared(record: DownloadRecord, { now, progress, retryAfter }: Of<'prepare'>): DownloadRecord {
  const since = record.prepare?.since ?? now;
  if (now - since >= PREPARE_LIMIT_MS)
    return {
      ...withoutPrepare(record),
      state: 'failed',
      attempts: record.attempts + 1,
      error: PREPARE_TOO_LONG,
      speed: 0,
      retryAt: null,
    };
  return {
    ...record,
    state: 'preparing',
    speed: 0,
    error: null,
    retryAt: now + clampRetryAfter(retryAfter) * 1000,
    prepare: { since, progress: progress === null ? null : Math.min(1, Math.max(0, progress)) },
  };
}

export const dueForRetry = (records: readonly DownloadRecord[], now: number): DownloadRecord[] =>
  records.filter((record) => record.state === 'failed' && isDue(record, now));

export const dueForPoll = (records: readonly DownloadRecord[], now: number): DownloadRecord[] =>
  records.filter((it) => it.state === 'preparing' && (it.retryAt === null || isDue(it, now)));
