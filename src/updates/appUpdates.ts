import { storage } from '@/accounts/stores';
import { desktopUpdates } from './desktopUpdates';
import { initialUpdateState, retryAction, type UpdateStep } from './machine';
import { createUpdates } from './store';
import { tvUpdates } from './tvUpdates';

// New packages of the whole app.

const LATER_KEY = 'qv:update-later';
const FIRST_CHECK_MS = 10_000;
const CHECK_EVERY_MS = 4 * 60 * 60_000;

const source = tvUpdates ?? desktopUpdates;
export const updatesSupported: boolean = source !== null;

function putOff(): string | null {
  try {
    return storage.getString(LATER_KEY) || null;
  } catch {
    return null;
  }
}

function rememberPutOff(key: string | null): void {
  if (!key) return;
  try {
    storage.set(LATER_KEY, key);
  } catch {
    // A full device: the card comes again after the next start.
  }
}

const {
  useStore: useUpdateStore,
  state,
  send,
  fail,
} = createUpdates(
  initialUpdateState(source?.version ?? '0.0.0', putOff(), source?.build ?? null),
  (next, before) => {
    if (next.later !== before.later) rememberPutOff(next.later);
  },
);

export { useUpdateStore };

let running: Promise<void> | null = null;

async function check(): Promise<void> {
  try {
    const offer = await source?.check();
    send(offer ? { type: 'found', offer, at: Date.now() } : { type: 'none', at: Date.now() });
  } catch (failure) {
    fail('check', failure);
  }
  running = null;
}

export function checkForUpdates(manual = false): Promise<void> {
  // Whoever comes back from the system's settings goes on with this offer.
  if (!updatesSupported || (!manual && state().phase.kind === 'permission')) return Promise.resolve();
  send({ type: 'check', manual });
  running ??= check();
  return running;
}

export async function installUpdate(): Promise<void> {
  if (!source || !send({ type: 'install' })) return;
  let step: UpdateStep = 'download';
  try {
    const way = await source.install(
      (done, total) => send({ type: 'progress', done, total }),
      () => {
        step = 'install';
        send({ type: 'downloaded' });
      },
    );
    if (way === 'permission') send({ type: 'needs-permission' });
  } catch (failure) {
    fail(step, failure);
  }
}

export function retryUpdate(): void {
  const action = retryAction(state());
  if (action === 'check') void checkForUpdates(true);
  else if (action === 'install') void installUpdate();
}

export const laterUpdate = (): void => void send({ type: 'later' });
export const closeUpdateCard = (): void => void send({ type: 'close' });
export const reopenUpdateCard = (): void => void send({ type: 'reopen' });
export const openInstallSettings = (): void => source?.openSettings();

let started = false;

export function startUpdateChecks(): void {
  if (!source || started) return;
  started = true;
  source.watch({
    onResume() {
      if (state().phase.kind === 'permission' && source.canInstall()) void installUpdate();
    },
    onInstallerClosed: () => send({ type: 'installer-closed' }),
    installing: () => state().phase.kind === 'installing',
    onAsked: () => void checkForUpdates(true),
  });
  if (!source.looksByItself) return;
  setTimeout(() => void checkForUpdates(), FIRST_CHECK_MS);
  setInterval(() => void checkForUpdates(), CHECK_EVERY_MS);
}
