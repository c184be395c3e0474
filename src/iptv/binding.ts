import type { AccountScope } from '@/accounts/book';
import { useSessionStore } from '@/accounts/session';
import { resetLists } from './channels';
import { guideOwner } from './guides';
import { resolveActive } from './merged';
import { EMPTY_PROVIDERS } from './records';
import { iptvState, loadActive, loadProviders, nothingLoaded, scopeId, setIptvState } from './store';
import { resetVodState } from './vod/store';

// Live TV belongs to the signed-in user: with another one everything under way ends, and nothing of it shows.

function applyScope(account: AccountScope | null): void {
  const scope = account && scopeId(account);
  if (scope === iptvState().scope) return;
  const providers = account ? loadProviders(account) : EMPTY_PROVIDERS;
  guideOwner.resetAll();
  resetLists();
  setIptvState({
    scope,
    providers,
    activeId: account && resolveActive(providers.startWith, loadActive(account), providers.order),
    ...nothingLoaded(),
  });
  resetVodState();
}

let isBound = false;

/** Whoever reads the state calls this first. */
export function bindSession(): void {
  if (isBound) return;
  isBound = true;
  applyScope(useSessionStore.getState().session);
  useSessionStore.subscribe(({ session }) => applyScope(session));
}

export function requireScope(): AccountScope {
  const { session } = useSessionStore.getState();
  if (!session) throw new Error('Sign in first.');
  bindSession();
  applyScope(session);
  return session;
}
