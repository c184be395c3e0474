import type { TaskInfo, TaskTriggerInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { byAlphabet } from '@/basics/alphabet';
import { timeOf } from './formats';

/** The task that scans all libraries, whatever the server's language calls it. */
export const LIBRARY_SCAN_TASK_KEY = 'RefreshLibrary';

const TICKS_PER_MS = 10_000;
const DAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];
/** From today to the same weekday of next week. */
const DAYS_AHEAD = 8;

export const isRunning = ({ State }: TaskInfo): boolean => State === 'Running' || State === 'Cancelling';

function afterInterval(ticks: number, lastEnd: number | null, now: number): number {
  const interval = ticks / TICKS_PER_MS;
  const due = (lastEnd ?? now) + interval;
  return due >= now ? due : now + interval - ((now - due) % interval);
}

function atTimeOfDay(ticks: number, weekday: string | null | undefined, now: number): number | null {
  for (let ahead = 0; ahead < DAYS_AHEAD; ahead++) {
    const day = new Date(now);
    day.setHours(0, 0, 0, 0);
    day.setDate(day.getDate() + ahead);
    const time = day.getTime() + ticks / TICKS_PER_MS;
    if (time > now && (!weekday || DAYS[day.getDay()] === weekday)) return time;
  }
  return null;
}

function triggered(trigger: TaskTriggerInfo, lastEnd: number | null, now: number): number | null {
  const { Type, IntervalTicks, TimeOfDayTicks, DayOfWeek } = trigger;
  if (Type === 'IntervalTrigger') return IntervalTicks ? afterInterval(IntervalTicks, lastEnd, now) : null;
  if (TimeOfDayTicks == null) return null;
  if (Type === 'DailyTrigger') return atTimeOfDay(TimeOfDayTicks, null, now);
  return Type === 'WeeklyTrigger' && DayOfWeek ? atTimeOfDay(TimeOfDayTicks, DayOfWeek, now) : null;
}

/** The earliest start that the triggers bring about. */
export function nextRun({ Triggers, LastExecutionResult }: TaskInfo, now: number): Date | null {
  const lastEnd = timeOf(LastExecutionResult?.EndTimeUtc);
  const times = (Triggers ?? []).flatMap((trigger) => triggered(trigger, lastEnd, now) ?? []);
  return times.length ? new Date(Math.min(...times)) : null;
}

export type TaskBadge = { tone: 'running' | 'never' | 'ok' | 'failed' | 'cancelled'; label: string };

export function taskStatus({ State, CurrentProgressPercentage, LastExecutionResult }: TaskInfo): TaskBadge {
  if (State === 'Running') {
    const percent = CurrentProgressPercentage;
    return { tone: 'running', label: percent == null ? 'Running' : `Running · ${Math.round(percent)} %` };
  }
  if (State === 'Cancelling') return { tone: 'running', label: 'Stopping' };
  switch (LastExecutionResult?.Status) {
    case undefined:
      return { tone: 'never', label: 'Not run yet' };
    case 'Completed':
      return { tone: 'ok', label: 'Completed' };
    case 'Failed':
      return { tone: 'failed', label: 'Failed' };
    case 'Aborted':
      return { tone: 'cancelled', label: 'Aborted' };
    default:
      return { tone: 'cancelled', label: 'Cancelled' };
  }
}

type TaskGroup = { category: string; tasks: TaskInfo[] };

export function groupTasks(tasks: readonly TaskInfo[]): TaskGroup[] {
  const groups = new Map<string, TaskInfo[]>();
  for (const task of tasks) {
    if (task.IsHidden) continue;
    const category = task.Category || 'Other';
    groups.set(category, [...(groups.get(category) ?? []), task]);
  }
  return [...groups]
    .map(([category, own]) => ({
      category,
      tasks: own.sort((a, b) => byAlphabet(a.Name, b.Name)),
    }))
    .sort((a, b) => byAlphabet(a.category, b.category));
}
