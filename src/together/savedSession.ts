import { nullable, number, object, enum as oneOf, string } from 'zod/mini';
import { readJson, secureStore, storage, writeJson } from '@/accounts/stores';
import { REJOIN_WINDOW } from './hostLoss';
import type { RejoinRecord } from './records';
import { setTogether } from './store';

// The room that this device was in last, in case the app ends without leaving it.

const RECORD = 'together.session.v1';
/** Lets its owner in without being asked about. */
const KEY = 'together.session.key';

/** Made when there is something to read, and of parts by name: so no start waits for the library. */
const record = () =>
  object({
    sessionId: string(),
    epoch: number(),
    role: oneOf(['host', 'guest']),
    hostName: string(),
    title: string(),
    kind: oneOf(['video', 'audio']),
    memberId: string(),
    itemId: nullable(string()),
    at: number(),
  });

export function saveSession({ key, ...rest }: RejoinRecord): void {
  try {
    if (secureStore.get(KEY) !== key) secureStore.set(KEY, key);
    writeJson(RECORD, rest);
  } catch {
    // Without room on the device the way back is by asking again.
  }
}

export function forgetSession(): void {
  storage.remove(RECORD);
  secureStore.remove(KEY);
  setTogether({ rejoin: null });
}

/** Offers the way back while the room may still be there. */
export function offerLastSession(): void {
  if (storage.getString(RECORD) === undefined) return;
  const { data } = record().safeParse(readJson<unknown>(RECORD, null));
  const key = secureStore.get(KEY);
  if (data && key && Date.now() - data.at < REJOIN_WINDOW) setTogether({ rejoin: { ...data, key } });
  else forgetSession();
}
