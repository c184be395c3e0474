import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { router } from 'expo-router';
import { create } from 'zustand';
import { useSessionStore } from '@/accounts/session';
import { createGate } from '@/net/gates';

/** Opens the controls of another player: of that session, or of the one that was used last. */
export const openRemote = (sessionId?: string): void =>
  router.push({ pathname: '/remote', params: sessionId ? { session: sessionId } : {} });

type Choice = { token: number; item: BaseItemDto };

/** The sheet that asks where an item is to play. `target`: the session that it is being sent to. */
export type PlayOnPhase =
  { name: 'closed' } | ({ name: 'choosing' } & Choice) | ({ name: 'starting'; target: string } & Choice);

const CLOSED: PlayOnPhase = { name: 'closed' };

export const usePlayOn = create<{ phase: PlayOnPhase }>()(() => ({ phase: CLOSED }));
const show = (phase: PlayOnPhase) => usePlayOn.setState({ phase });
const openings = createGate();

export function openPlayOn(item: BaseItemDto): void {
  if (item.Id) show({ name: 'choosing', token: openings.begin(), item });
}

export function closePlayOn(): void {
  openings.cancel();
  show(CLOSED);
}

/** Null while the item is already on its way somewhere. */
export function beginPlayOn(target: string): Choice | null {
  const { phase } = usePlayOn.getState();
  if (phase.name !== 'choosing') return null;
  const { token, item } = phase;
  show({ name: 'starting', token, item, target });
  return { token, item };
}

/** False when the sheet has been closed or opened anew since. */
export function endPlayOn(token: number, ok: boolean): boolean {
  const { phase } = usePlayOn.getState();
  if (!openings.current(token) || phase.name !== 'starting') return false;
  if (ok) closePlayOn();
  else show({ name: 'choosing', token, item: phase.item });
  return true;
}

// The item is the account's.
useSessionStore.subscribe(({ session }, { session: before }) => {
  if (session?.userId !== before?.userId || session?.serverId !== before?.serverId) closePlayOn();
});
