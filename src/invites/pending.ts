import { create } from 'zustand';
import { secureStore } from '@/accounts/stores';

// Where an invite waits for the page that accepts it: one that just came in, and one that was begun before.

/** The payload of the newest link that was opened or pasted. */
export const useIncomingInvite = create<{ payload: string | null }>()(() => ({ payload: null }));

export const setIncomingInvite = (payload: string): void => useIncomingInvite.setState({ payload });

export function takeIncomingInvite(): string | null {
  const { payload } = useIncomingInvite.getState();
  if (payload !== null) useIncomingInvite.setState({ payload: null });
  return payload;
}

/** The payload holds a password. */
const PENDING_KEY = 'invite.pending';

/** Throws when the secure store refuses. */
export const savePendingInvite = (payload: string): void => secureStore.set(PENDING_KEY, payload);
export const loadPendingInvite = (): string | null => secureStore.get(PENDING_KEY);
export const clearPendingInvite = (): void => secureStore.remove(PENDING_KEY);
