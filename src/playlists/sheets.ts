import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { create } from 'zustand';
import { useSessionStore } from '@/accounts/session';
import { createGate } from '@/net/gates';

type Adding = { token: number; items: BaseItemDto[] };
type Renaming = { token: number; playlist: BaseItemDto };

/** An answer counts only under the token of the sheet as it is now. */
export type AddPhase =
  | { name: 'closed' }
  | ({ name: 'choosing' | 'naming' } & Adding)
  /** `target`: a playlist's id, or "new". `back`: where a failure leads. */
  | ({ name: 'submitting'; target: string; back: 'choosing' | 'naming' } & Adding);

export type RenamePhase = { name: 'closed' } | ({ name: 'editing' | 'saving' } & Renaming);

type Sheets = { add: AddPhase; rename: RenamePhase };

const CLOSED = { name: 'closed' } as const;

export const useSheets = create<Sheets>()(() => ({ add: CLOSED, rename: CLOSED }));
const { getState, setState } = useSheets;
const addGate = createGate();
const renameGate = createGate();

/** Asks for a playlist, then puts the items into it. */
export function openAddToPlaylist(toAdd: BaseItemDto | readonly BaseItemDto[]): void {
  const items = [toAdd].flat().filter(({ Id }) => Id);
  if (items.length) setState({ add: { name: 'choosing', token: addGate.begin(), items } });
}

export function closeAddSheet(): void {
  addGate.cancel();
  setState({ add: CLOSED });
}

export function startNaming(): void {
  const { add } = getState();
  if (add.name === 'choosing') setState({ add: { ...add, name: 'naming' } });
}

/** Nothing while another submission is under way. */
export function beginAdd(target: string): Adding | null {
  const { add } = getState();
  if (add.name !== 'choosing' && add.name !== 'naming') return null;
  const { name: back, token, items } = add;
  setState({ add: { name: 'submitting', token, items, target, back } });
  return { token, items };
}

/** False when the answer came too late to mean anything to the sheet. */
export function endAdd(token: number, success: boolean): boolean {
  const { add } = getState();
  if (!addGate.current(token) || add.name !== 'submitting') return false;
  if (success) closeAddSheet();
  else setState({ add: { name: add.back, token, items: add.items } });
  return true;
}

export function openRenamePlaylist(playlist: BaseItemDto): void {
  setState({ rename: { name: 'editing', token: renameGate.begin(), playlist } });
}

export function closeRenameSheet(): void {
  renameGate.cancel();
  setState({ rename: CLOSED });
}

export function beginRename(): Renaming | null {
  const { rename } = getState();
  if (rename.name !== 'editing') return null;
  setState({ rename: { ...rename, name: 'saving' } });
  return { token: rename.token, playlist: rename.playlist };
}

export function endRename(token: number, success: boolean): boolean {
  const { rename } = getState();
  if (!renameGate.current(token) || rename.name !== 'saving') return false;
  if (success) closeRenameSheet();
  else setState({ rename: { ...rename, name: 'editing' } });
  return true;
}

// What they hold is the account's.
useSessionStore.subscribe(({ session }, { session: before }) => {
  if (session?.userId === before?.userId && session?.serverId === before?.serverId) return;
  closeAddSheet();
  closeRenameSheet();
});
