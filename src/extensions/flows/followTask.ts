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
import { keepTasks, nameOf, startTask, useTasks } from './tasks';

const KEY = 'extensions.tasks.v1';

const saved = () => readSavedTasks(readJson<unknown>(KEY, null));
const save = (list: readonly SavedTask[]) => keep(KEY, list);

/** One that was removed or turned off hears no more of the app, and is asked again when it's back. */
const isOn = (list: readonly InstalledExtension[], extId: string): boolean =>
  list.some(({ enabled, manifest }) => enabled && manifest.id === extId);

/** Follows a task until it ends, and tells the user how it went. */
export function followTask(ext: InstalledExtension, ref: TaskRef, at = Date.now()): void {
  const { id, name } = ext.manifest;
  if (!isOn(extensionsState().list, id)) return;
  const account = extensionsState().account ?? undefined;
  if (account) save(rememberTask(saved(), { extId: id, ref, at, account }));
  const forget = () => {
    if (account) save(forgetSavedTask(saved(), id, ref.statusUrl, account));
  };
  startTask(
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

useExtensions.subscribe(({ account, list }, before) => {
  if (list === before.list) return;
  keepTasks((task) => (!task.account || task.account === account) && isOn(list, task.extensionId));
  if (account === before.account) resumeTasks();
});

/** Goes on with the tasks of the account that is signed in now. */
export function resumeTasks(): void {
  const { account } = extensionsState();
  if (!account) return;
  const { keep: kept, resume } = tasksToResume(saved(), account, Date.now());
  save(kept.filter((task) => task.account !== account || getExtension(task.extId)));
  for (const { extId, ref, at } of resume) {
    const ext = getExtension(extId);
    const isFollowed = useTasks
      .getState()
      .tasks.some((task) => task.extensionId === extId && task.name === nameOf(ref));
    if (ext?.enabled && !isFollowed) followTask(ext, ref, at);
  }
}
