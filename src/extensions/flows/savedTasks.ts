import { isNum, isObject } from '@/basics/guards';
import type { TaskRef } from '../format/answers';

// Running tasks are kept, to be followed again after a restart of the app.

const RESUME_MS = 24 * 3_600_000;
const MAX_SAVED = 20;

export type SavedTask = {
  extId: string;
  ref: TaskRef;
  /** When it was first followed. */
  at: number;
  account?: string;
};

function readTask(value: unknown): SavedTask[] {
  if (!isObject(value) || !isObject(value.ref)) return [];
  const { extId, at, account } = value;
  const { id, title, statusUrl, intervalSeconds } = value.ref;
  if (typeof extId !== 'string' || typeof statusUrl !== 'string' || !isNum(at)) return [];
  const ref = {
    ...(typeof id === 'string' && { id }),
    title: typeof title === 'string' ? title : '',
    statusUrl,
    ...(isNum(intervalSeconds) && { intervalSeconds: Math.min(intervalSeconds, 60) }),
  };
  return [{ extId, ref, at, ...(typeof account === 'string' && account && { account }) }];
}

export const readSavedTasks = (stored: unknown): SavedTask[] =>
  Array.isArray(stored) ? stored.flatMap(readTask) : [];

export const forgetSavedTask = (
  list: readonly SavedTask[],
  extId: string,
  statusUrl: string,
  account: string | undefined,
): SavedTask[] =>
  list.filter(
    (task) =>
      task.extId !== extId ||
      task.ref.statusUrl !== statusUrl ||
      (task.account !== undefined && task.account !== account),
  );

export const rememberTask = (list: readonly SavedTask[], task: SavedTask): SavedTask[] =>
  [...forgetSavedTask(list, task.extId, task.ref.statusUrl, task.account), task].slice(-MAX_SAVED);

/** `keep` is what stays saved; entries without an account belong to this one. */
export function tasksToResume(list: readonly SavedTask[], account: string, now: number) {
  const keep = list
    .filter(({ at }) => now - at < RESUME_MS)
    .map((task) => ({ ...task, account: task.account ?? account }));
  return { keep, resume: keep.filter((task) => task.account === account) };
}
