import { otaLabel, runningOta, runtimeVersionNow } from '@/accounts/identity';
import { fetchScript, findScript, readOta, reloadApp } from '@/platform/updates';
import { initialUpdateState, retryAction, type UpdateState, type UpdateStep } from './machine';
import { offerFrom } from './otaTexts';
import { createUpdates, onReturn } from './store';

// New scripts of the app, over the air: found and fetched by themselves, in use from the next start on.

const OTA_FIRST_CHECK_MS = 5000;
const OTA_FOREGROUND_GAP_MS = 30 * 60_000;
const OTA_SNOOZE_MS = 60 * 60_000;

const { enabled } = readOta();
export const otaActive = (): boolean => enabled;

const {
  useStore: useOtaStore,
  state,
  send,
  fail,
} = createUpdates(initialUpdateState(otaLabel(runningOta()) ?? 'Built-in version', null, null, 'ota'));

export { useOtaStore };

let running: Promise<void> | null = null;
let lastCheckAt: number | null = null;

async function check(): Promise<void> {
  let step: UpdateStep = 'check';
  try {
    const manifest = await findScript();
    const offer = manifest ? offerFrom(manifest, runtimeVersionNow()) : null;
    send(offer ? { type: 'found', offer, at: Date.now() } : { type: 'none', at: Date.now() });
    if (offer) {
      step = 'download';
      send({ type: 'install' });
      if (!(await fetchScript())) throw new Error('The update is no longer available.');
      send({ type: 'downloaded' });
    }
  } catch (failure) {
    fail(step, failure);
  }
  running = null;
}

type Reason = 'start' | 'foreground' | 'manual';

const isDue = (reason: Reason) =>
  reason !== 'foreground' || lastCheckAt === null || Date.now() - lastCheckAt >= OTA_FOREGROUND_GAP_MS;

export function checkForOta(manual = false, reason: Reason = manual ? 'manual' : 'start'): Promise<void> {
  if (!enabled || (!manual && !isDue(reason))) return Promise.resolve();
  send({ type: 'check', manual });
  if (state().phase.kind === 'ready') return Promise.resolve();
  if (!running) {
    lastCheckAt = Date.now();
    running = check();
  }
  return running;
}

export function restartOta(): void {
  if (send({ type: 'restart' })) reloadApp().catch((failure: unknown) => fail('install', failure));
}

export function retryOta(): void {
  const action = retryAction(state());
  if (action === 'check') void checkForOta(true);
  if (action !== 'restart') return;
  closeOtaCard();
  restartOta();
}

export const laterOta = (): void => void send({ type: 'later' });
export const closeOtaCard = (): void => void send({ type: 'close' });
export const reopenOtaCard = (): void => void send({ type: 'reopen' });

let reminder: ReturnType<typeof setTimeout> | undefined;

export function snoozeOta(): void {
  laterOta();
  clearTimeout(reminder);
  reminder = setTimeout(() => send({ type: 'remind' }), OTA_SNOOZE_MS);
}

let started = false;

export function startOtaChecks(): void {
  if (!enabled || started) return;
  started = true;
  setTimeout(() => void checkForOta(false, 'start'), OTA_FIRST_CHECK_MS);
  onReturn(() => void checkForOta(false, 'foreground'));
}

// Which card shows: that of a new app goes first

export const otaShadowed = (app: UpdateState | null): boolean => !!app?.offer;

export function chooseUpdateCard(
  app: UpdateState | null,
  ota: UpdateState | null,
  { playing, playerOpen }: { playing: boolean; playerOpen: boolean },
): 'app' | 'ota' | null {
  if (app?.open) return 'app';
  if (!ota?.open || otaShadowed(app)) return null;
  return ota.manual || !(playing || playerOpen) ? 'ota' : null;
}
