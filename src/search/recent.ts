import { create } from 'zustand';
import { findUser } from '@/accounts/book';
import { useSession, useSessionStore } from '@/accounts/session';
import { isObject } from '@/basics/guards';
import { keep, kept } from '@/settings/keep';
import { pushRecentSearch } from './rules';

type Terms = readonly string[];

const KEY = 'search.recent.v2';
/** Of the time when all accounts shared one list. */
const SHARED_KEY = 'search.recent';
const NONE: Terms = [];

const readTerms = (stored: unknown): Terms =>
  Array.isArray(stored) ? stored.filter((term) => typeof term === 'string') : NONE;

const readAll = (stored: unknown): Record<string, Terms> =>
  isObject(stored)
    ? Object.fromEntries(Object.entries(stored).map(([account, terms]) => [account, readTerms(terms)]))
    : {};

const useTerms = create(() => ({ byAccount: kept(KEY, readAll), shared: kept(SHARED_KEY, readTerms) }));

const accountOf = (session: { serverId: string; userId: string } | null) =>
  session && `${session.serverId} ${session.userId}`;
const now = () => accountOf(useSessionStore.getState().session);

const termsOf = (account: string | null, { byAccount, shared }: ReturnType<typeof useTerms.getState>) =>
  (account && byAccount[account]) || (Object.keys(byAccount).length ? NONE : shared);

/** An account that was removed takes its searches along. */
function isSaved(account: string): boolean {
  const [serverId = '', userId = ''] = account.split(' ');
  return findUser(useSessionStore.getState().accounts, { serverId, userId }) !== null;
}

function save(terms: Terms): void {
  const account = now();
  if (!account) return;
  const all = { ...useTerms.getState().byAccount, [account]: terms };
  const byAccount = Object.fromEntries(Object.entries(all).filter(([it]) => isSaved(it)));
  useTerms.setState({ byAccount, shared: NONE });
  keep(KEY, byAccount);
  keep(SHARED_KEY, NONE);
}

/** What this account searched for lately, the newest first. */
export function useRecentSearches(): Terms {
  const account = accountOf(useSession());
  return useTerms((state) => termsOf(account, state));
}
export const noteSearch = (text: string): void =>
  save(pushRecentSearch(termsOf(now(), useTerms.getState()), text));
export const clearRecentSearches = (): void => save(NONE);
