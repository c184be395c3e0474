import {
  type ActionResponse,
  actionResponseSchema,
  type RefreshKind,
  type TaskRef,
  type TaskStatus,
  type ToastValue,
  taskStatusSchema,
} from './format/answers';
import { readOr } from './format/fields';

/** What an extension's answer may bring about. */
export type ResponseEffects = {
  toast(text: string, level: 'ok' | 'failed'): void;
  startTask(task: TaskRef): void;
  refreshItem(): void;
  refreshLibrary(): void;
  /** Only where such a page is open. */
  refreshEntry?(): void;
  refreshPage?(): void;
};

export const toastText = (value: ToastValue | undefined): string | null =>
  typeof value === 'object' ? value.text : (value ?? null);

type Refreshes = Pick<ResponseEffects, `refresh${string}` & keyof ResponseEffects>;

export function applyRefresh(kind: RefreshKind | undefined, effects: Refreshes): void {
  if (kind === 'item') effects.refreshItem();
  if (kind === 'entry') effects.refreshEntry?.();
  if (kind === 'page') effects.refreshPage?.();
  if (kind === 'library') effects.refreshLibrary();
}

/** The request went well: an answer that can't be read means no more than that. */
export function handleActionResponse(
  answer: unknown,
  effects: ResponseEffects,
  fallback: string,
): ActionResponse | null {
  const response = readOr(actionResponseSchema, answer ?? {}, null);
  if (response?.task) effects.startTask(response.task);
  const text = toastText(response?.toast) ?? (response?.task ? null : fallback);
  if (text !== null) effects.toast(text, 'ok');
  applyRefresh(response?.refresh, effects);
  return response;
}

export const readTaskStatus = (answer: unknown): TaskStatus | null => readOr(taskStatusSchema, answer, null);

export const phaseOf = ({ state }: TaskStatus): 'running' | 'done' | 'failed' =>
  state === 'queued' ? 'running' : state;
