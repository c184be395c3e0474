import type { AccountScope } from '@/accounts/book';
import { resolveActive } from './merged';
import { canStartWith } from './providerSet';
import { dictionary } from './records';
import {
  iptvState,
  loadActive,
  loadProviders,
  saveActive,
  saveProviders,
  scopeId,
  setIptvState,
} from './store';

/** A server that was installed anew has another id: the providers that the user added on this device go along. */
export function moveProviders(from: AccountScope, to: AccountScope): void {
  const old = loadProviders(from);
  const order = old.order.filter((id) => !id.startsWith('sh_'));
  if (!order.length || loadProviders(to).order.length) return;
  const own = Object.entries(old.providers).filter(([id]) => order.includes(id));
  const providers = dictionary(Object.fromEntries(own));
  const startWith = canStartWith(old.startWith, { providers, order }) ? old.startWith : null;
  const snapshot = { ...old, providers, order, startWith };
  const activeId = resolveActive(startWith, loadActive(from), order);
  saveProviders(to, snapshot);
  saveActive(to, activeId);
  if (scopeId(to) === iptvState().scope) setIptvState({ providers: snapshot, activeId });
}
