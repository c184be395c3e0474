import { create } from 'zustand';
import { own } from '@/basics/guards';

type Versions = Readonly<Record<string, string>>;
type State = { byAccount: Readonly<Record<string, Versions>> };

/** Updates that ask for more than the user has allowed, and wait for their consent. The next check finds them anew. */
export const useExtensionUpdates = create<State>()(() => ({ byAccount: {} }));

const NONE: Versions = {};

/** The waiting version of each extension. */
export const pendingUpdatesOf = ({ byAccount }: State, account: string | null): Versions =>
  own(byAccount, account ?? '') ?? NONE;

const put = (account: string, versions: Versions) =>
  useExtensionUpdates.setState(({ byAccount }) => ({ byAccount: { ...byAccount, [account]: versions } }));

export const markUpdatePending = (account: string, extId: string, version: string): void =>
  put(account, { ...pendingUpdatesOf(useExtensionUpdates.getState(), account), [extId]: version });

export function clearUpdatePending(account: string | null, extId: string): void {
  const pending = pendingUpdatesOf(useExtensionUpdates.getState(), account);
  if (!account || !Object.hasOwn(pending, extId)) return;
  const { [extId]: _, ...rest } = pending;
  put(account, rest);
}
