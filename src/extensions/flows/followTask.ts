import { readJson } from '@/accounts/stores';
import { keep } from '@/settings/keep';
import { applyRefresh, toastText } from '../answers';
import { extensionRequest, templateContext } from '../context';
import type { TaskRef } from '../format/answers';
import { host } from '../host';
import type { InstalledExtension } from '../records';
import { refreshAll, refreshLibrary } from '../refreshes';
import { FEED_TIMEOUT_MS } from '../requests';
import { extensionsState, getExtension, useExtensions } from '../store';
import { forgetSavedTask, readSavedTasks, rememberTask, type SavedTask, tasksToResume } from './savedTasks';
import { nameOf, startTask, stopTasksExcept, useTasks } from './tasks';

const KEY = 'extensions.tasks.v1';

const saved = () => readSavedTasks(readJson<unknown>(KEY, null));
const save = (list: readonly SavedTask[]) => keep(KEY, list);

/** Follows a task until it ends, and tells the user how it went. */
export function followTask(ext: InstalledExtension, ref: TaskRef, at = Date.now()): string {
  const { id, name } = ext.manifest;
  const account = extensionsState().account ?? undefined;
  if (account) save(rememberTask(saved(), { extId: id, ref, at, account }));
  const forget = () => {
    if (account) save(forgetSavedTask(saved(), id, ref.statusUrl, account));
  };
  return startTask(
    ref,
    { id, name, account },
    {
      fetchStatus: (path) =>
        extensionRequest(
          getExtension(id) ?? ext,
          { method: 'GET', path },
          templateContext(ext),
          FEED_TIMEOUT_MS,
        ),
      onDone({ toast, refresh }, { title }) {
        forget();
        host.toast(toastText(toast) ?? `${title}: done`, 'checkmark');
        applyRefresh(refresh, {
          refreshItem: () => void refreshAll(),
          refreshLibrary: () => refreshLibrary(),
        });
      },
      onFailed(message, { title }) {
        forget();
        host.toast(`${title}: ${message}`, 'exclamationmark.triangle');
      },
    },
  );
}

useExtensions.subscribe(({ account }, before) => {
  if (account !== before.account) stopTasksExcept(account);
});

/** Goes on with the tasks of the account that is signed in now. */
export function resumeTasks(): void {
  const { account } = extensionsState();
  if (!account) return;
  const { keep: kept, resume } = tasksToResume(saved(), account, Date.now());
  save(kept);
  for (const { extId, ref, at } of resume) {
    const ext = getExtension(extId);
    const isFollowed = useTasks
      .getState()
      .tasks.some((task) => task.extensionId === extId && task.name === nameOf(ref));
    if (ext?.enabled && !isFollowed) followTask(ext, ref, at);
  }
}
