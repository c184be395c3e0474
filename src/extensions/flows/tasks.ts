import { create } from 'zustand';
import { phaseOf, readTaskStatus } from '../answers';
import type { TaskRef, TaskStatus } from '../format/answers';

// Jobs that run on an extension's server. The app asks how they go until they end.

const MAX_FAILURES = 4;
const MAX_TASK_MS = 3 * 3_600_000;
/** So long a finished one still shows. */
const KEEP_FINISHED_MS = 10_000;

export type FollowedTask = {
  key: string;
  extensionId: string;
  extensionName: string;
  /** How the extension names it: a new task of the same name takes the place of the old one. */
  name: string;
  title: string;
  progress: number | null;
  phase: 'running' | 'done' | 'failed';
  startedAt: number;
  account?: string;
  message?: string;
};

export const useTasks = create<{ tasks: FollowedTask[] }>()(() => ({ tasks: [] }));

export const nameOf = ({ id, statusUrl }: Pick<TaskRef, 'id' | 'statusUrl'>): string => id ?? statusUrl;

const find = (key: string) => useTasks.getState().tasks.find((task) => task.key === key);
const change = (key: string, patch: Partial<FollowedTask>) =>
  useTasks.setState(({ tasks }) => ({
    tasks: tasks.map((task) => (task.key === key ? { ...task, ...patch } : task)),
  }));

/** The others aren't asked after any more. */
export const keepTasks = (isKept: (task: FollowedTask) => boolean): void => {
  const { tasks } = useTasks.getState();
  const kept = tasks.filter(isKept);
  if (kept.length < tasks.length) useTasks.setState({ tasks: kept });
};

type Owner = { id: string; name: string; account?: string };
type Hooks = {
  fetchStatus(statusUrl: string): Promise<unknown>;
  onDone(status: TaskStatus, task: FollowedTask): void;
  onFailed(message: string, task: FollowedTask): void;
};

let counter = 0;

export function startTask(ref: TaskRef, owner: Owner, hooks: Hooks): void {
  const name = nameOf(ref);
  const key = `${owner.id}:${name}:${++counter}`;
  if (ref.id !== undefined) keepTasks((task) => task.extensionId !== owner.id || task.name !== name);
  const task: FollowedTask = {
    key,
    extensionId: owner.id,
    extensionName: owner.name,
    name,
    title: ref.title,
    progress: null,
    phase: 'running',
    startedAt: Date.now(),
    ...(owner.account && { account: owner.account }),
  };
  useTasks.setState(({ tasks }) => ({ tasks: [...tasks, task] }));
  const everyMs = Math.max(1, ref.intervalSeconds ?? 2) * 1000;
  let failures = 0;

  const finish = (phase: 'done' | 'failed', patch: Partial<FollowedTask>) => {
    change(key, { ...patch, phase });
    setTimeout(() => keepTasks((one) => one.key !== key), KEEP_FINISHED_MS);
  };
  const giveUp = (task: FollowedTask, message: string, told = message) => {
    finish('failed', { message });
    hooks.onFailed(told, task);
  };
  const poll = async () => {
    const before = find(key);
    if (before?.phase !== 'running') return;
    if (Date.now() - before.startedAt > MAX_TASK_MS)
      return giveUp(
        before,
        'The task takes too long. The app stopped following it.',
        'The task takes too long.',
      );
    const status = readTaskStatus(await hooks.fetchStatus(ref.statusUrl).catch(() => undefined));
    // Meanwhile another one may have taken its place, or another user the app.
    const now = find(key);
    if (now?.phase !== 'running') return;
    if (!status) {
      if (++failures >= MAX_FAILURES) return giveUp(now, 'Lost contact with the extension.');
      setTimeout(poll, everyMs);
      return;
    }
    failures = 0;
    const phase = phaseOf(status);
    const patch = {
      progress: status.progress ?? (phase === 'done' ? 1 : now.progress),
      title: status.title ?? now.title,
      message: status.message,
    };
    const next = { ...now, ...patch, phase };
    if (phase === 'running') {
      change(key, patch);
      setTimeout(poll, everyMs);
    } else if (phase === 'done') {
      finish(phase, { ...patch, progress: 1 });
      hooks.onDone(status, next);
    } else {
      finish(phase, patch);
      hooks.onFailed(status.message ?? 'The task failed.', next);
    }
  };
  setTimeout(poll, Math.min(everyMs, 1000));
}
