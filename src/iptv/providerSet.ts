import type { AccountScope } from '@/accounts/book';
import { useSessionStore } from '@/accounts/session';
import {
  ALL_PROVIDERS,
  dictionary,
  type IptvProvider,
  PROVIDERS_SCHEMA_VERSION,
  type ProviderSnapshot,
} from './records';
import { iptvState, providerById, saveActive, saveProviders, scopeId, setIptvState } from './store';

// Writing the user's providers: into the store and to the device at once.

/** The signed-in account, if the state is the one of its user. */
function boundAccount(): AccountScope | null {
  const { session } = useSessionStore.getState();
  return session && scopeId(session) === iptvState().scope ? session : null;
}

export const canStartWith = (
  choice: string | null | undefined,
  { providers, order }: Pick<ProviderSnapshot, 'providers' | 'order'>,
): boolean => (choice === ALL_PROVIDERS ? order.length > 1 : !!choice && !!providers[choice]);

type Change = Partial<Pick<ProviderSnapshot, 'providers' | 'order' | 'startWith'>>;

export function saveSnapshot(change: Change): void {
  const account = boundAccount();
  if (!account) return;
  const { providers, order, startWith } = { ...iptvState().providers, ...change };
  const snapshot: ProviderSnapshot = {
    schemaVersion: PROVIDERS_SCHEMA_VERSION,
    providers,
    order: [...order],
    startWith: canStartWith(startWith, { providers, order }) ? startWith : null,
  };
  saveProviders(account, snapshot);
  setIptvState({ providers: snapshot });
}

export function updateRecord(id: string, changes: Partial<IptvProvider>): void {
  const provider = providerById(id);
  if (!provider) return;
  const record = { ...provider, ...changes, updatedAt: Date.now() };
  saveSnapshot({ providers: dictionary(iptvState().providers.providers, { [id]: record }) });
}

/** What Live TV shows: a provider, "*all" or nothing. */
export function setActiveProvider(id: string | null): void {
  setIptvState({ activeId: id });
  const account = boundAccount();
  if (account) saveActive(account, id);
}
