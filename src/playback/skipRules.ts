import type { MediaSegmentDto, MediaSegmentType } from '@jellyfin/sdk/lib/generated-client/models';
import { ticksToSeconds } from '@/api/ticks';
import { type SkipMode, type SkipModes, skipModeFor } from '@/settings/skip';

/** A part of a title that can be skipped. Times in seconds from its start. */
export type SkipSegment = { label: string; title: string; start: number; end: number };
export type SkipRange = { key: string; title: string; start: number; end: number };

/** What decides how a segment is skipped: the user's choices, whose they are, and the source's own wishes. */
export type SkipContext = {
  choices: SkipModes;
  scope: string;
  defaults?: Readonly<Record<string, SkipMode>>;
};

/**
 * `done`: ranges that were skipped or that the user moved into; `blocked`: ranges whose skip was undone.
 * Neither is skipped again while the title plays.
 */
export type AutoSkipState =
  | { phase: 'idle'; done: readonly string[]; blocked: readonly string[] }
  | {
      phase: 'skipped';
      done: readonly string[];
      blocked: readonly string[];
      range: SkipRange;
      /** When it was skipped, in milliseconds since 1970. */
      at: number;
    };

export type AutoSkipEvent =
  | { type: 'reset' }
  | { type: 'expire' }
  | { type: 'undo' }
  | { type: 'userSeek'; target: number; ranges: SkipRange[] }
  | { type: 'time'; now: number; position: number; ranges: SkipRange[]; allowed: boolean };

export type SkipPrompt = { segment: SkipSegment; label: string; target: number };

export const BUILTIN_LABELS = ['intro', 'outro', 'recap', 'preview', 'commercial'] as const;
type BuiltinLabel = (typeof BUILTIN_LABELS)[number];
export const BUILTIN_TITLES: Record<BuiltinLabel, string> = {
  intro: 'Intro',
  outro: 'Credits',
  recap: 'Recap',
  preview: 'Preview',
  commercial: 'Ad',
};
/** The scope of the server's own segments in the skip settings. */
export const JELLYFIN_SKIP_SCOPE = 'jellyfin';

const UNDO_WINDOW_MS = 10_000;
const END_MARGIN_S = 1;
const SHORTEST_SEGMENT_S = 2;
const CREDITS_END_WITHIN_S = 5;

const labelOf = (type: MediaSegmentType | undefined) =>
  BUILTIN_LABELS.find((label) => label === type?.toLowerCase());

export function normalizeSegments(segments: MediaSegmentDto[] | null | undefined): SkipSegment[] {
  return (segments ?? [])
    .flatMap(({ Type, StartTicks, EndTicks }) => {
      const label = labelOf(Type);
      if (!label || typeof StartTicks !== 'number' || typeof EndTicks !== 'number') return [];
      const start = ticksToSeconds(StartTicks);
      const end = ticksToSeconds(EndTicks);
      return end - start < SHORTEST_SEGMENT_S ? [] : [{ label, title: BUILTIN_TITLES[label], start, end }];
    })
    .sort((a, b) => a.start - b.start);
}

/** Those of an extension's stream, which names them as it likes. */
export const externalSegments = (
  segments: { label: string; title?: string; start: number; end: number }[] | null | undefined,
): SkipSegment[] =>
  (segments ?? [])
    .filter(({ label, start, end }) => label && start >= 0 && end > start && Number.isFinite(end))
    .map(({ label, title, start, end }) => ({ label, title: title || label, start, end }))
    .sort((a, b) => a.start - b.start);

export const rangeKey = (segment: Pick<SkipSegment, 'label' | 'start'>) =>
  `${segment.label}@${segment.start}`;

const holds = (range: { start: number; end: number }, position: number) =>
  range.start <= position && position < range.end - END_MARGIN_S;

/** The last stretch of the title, for which the next-up card stands in. */
export const isCredits = (segment: SkipSegment, duration: number) =>
  segment.label === 'outro' && duration > 0 && segment.end >= duration - CREDITS_END_WITHIN_S;

export const initialAutoSkip: AutoSkipState = { phase: 'idle', done: [], blocked: [] };

/** Gives back the very same state when nothing changes. */
export function transitionAutoSkip(state: AutoSkipState, event: AutoSkipEvent): AutoSkipState {
  const { done, blocked } = state;
  const idle = (): AutoSkipState => (state.phase === 'idle' ? state : { phase: 'idle', done, blocked });
  switch (event.type) {
    case 'reset':
      return state.phase === 'idle' && done.length + blocked.length === 0 ? state : initialAutoSkip;
    case 'expire':
      return idle();
    case 'undo': {
      if (state.phase === 'idle') return state;
      const { key } = state.range;
      return { phase: 'idle', done, blocked: blocked.includes(key) ? blocked : [...blocked, key] };
    }
    case 'userSeek': {
      const entered = event.ranges
        .filter((range) => holds(range, event.target) && !done.includes(range.key))
        .map((range) => range.key);
      return entered.length ? { phase: 'idle', done: [...done, ...entered], blocked } : idle();
    }
    case 'time': {
      const current = state.phase === 'skipped' && event.now - state.at >= UNDO_WINDOW_MS ? idle() : state;
      const range =
        event.allowed &&
        event.ranges.find(
          (it) => holds(it, event.position) && !done.includes(it.key) && !blocked.includes(it.key),
        );
      return range
        ? { phase: 'skipped', done: [...done, range.key], blocked, range, at: event.now }
        : current;
    }
  }
}

/** The range that the step from one state to the next has skipped. */
export function skippedNow(previous: AutoSkipState, next: AutoSkipState): SkipRange | null {
  if (next === previous || next.phase !== 'skipped') return null;
  const same =
    previous.phase === 'skipped' && previous.range.key === next.range.key && previous.at === next.at;
  return same ? null : next.range;
}

/** The range whose skip the step has undone. */
export function undoneRange(previous: AutoSkipState, next: AutoSkipState): SkipRange | null {
  if (previous.phase !== 'skipped' || next.phase !== 'idle') return null;
  const { key } = previous.range;
  return next.blocked.includes(key) && !previous.blocked.includes(key) ? previous.range : null;
}

const modeOf = (segment: SkipSegment, { choices, scope, defaults }: SkipContext): SkipMode =>
  skipModeFor(choices, scope, segment.label, defaults);

export const autoRanges = (segments: SkipSegment[], context: SkipContext): SkipRange[] =>
  segments
    .filter((segment) => modeOf(segment, context) === 'auto')
    .map((segment) => ({
      key: rangeKey(segment),
      title: segment.title,
      start: segment.start,
      end: segment.end,
    }));

/** Whether a skip button may show for the segment. One that is skipped by itself needs none. */
export function buttonShows(
  segment: SkipSegment,
  context: SkipContext,
  state: AutoSkipState,
  autoAllowed: boolean,
): boolean {
  const mode = modeOf(segment, context);
  if (mode !== 'auto') return mode === 'ask';
  const key = rangeKey(segment);
  if (state.phase === 'skipped' && state.range.key === key) return false;
  return !autoAllowed || state.blocked.includes(key) || state.done.includes(key);
}

export const skipPromptFor = (segment: SkipSegment, duration: number): SkipPrompt => ({
  segment,
  label: `Skip ${segment.title}`,
  target: duration > 0 ? Math.min(segment.end, duration) : segment.end,
});

export function skipPromptAt(
  segments: SkipSegment[],
  position: number,
  duration: number,
  nextUpTakesOutro: boolean,
  shows: (segment: SkipSegment) => boolean = () => true,
): SkipPrompt | null {
  const segment = segments.find((it) => holds(it, position) && shows(it));
  if (!segment || (nextUpTakesOutro && isCredits(segment, duration))) return null;
  return skipPromptFor(segment, duration);
}
