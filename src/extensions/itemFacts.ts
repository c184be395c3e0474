import { getApi } from '@/accounts/client';
import { useSessionStore } from '@/accounts/session';
import { getAncestors, getItem } from '@/api/browse';
import type { ItemFacts } from './context';
import type { ExtensionItemAction } from './format/calls';
import { usesName } from './templates';

/** Does the action depend on where an item lies? */
export const needsItemFacts = ({ when, request }: ExtensionItemAction): boolean =>
  !!when?.libraries?.length || !!when?.pathPrefixes?.length || usesName(request, 'item.path');

export async function loadItemFacts(itemId: string): Promise<ItemFacts> {
  const { session } = useSessionStore.getState();
  if (!session) return {};
  const api = getApi(session.serverUrl, session.key);
  const [ancestors, item] = await Promise.all([
    getAncestors(api, session.userId, itemId).catch(() => []),
    getItem(api, session.userId, itemId).catch(() => null),
  ]);
  const library =
    ancestors.find(({ Type }) => Type === 'CollectionFolder') ??
    ancestors.find(({ Type }) => Type === 'UserView');
  return { libraryName: library?.Name ?? undefined, path: item?.Path ?? undefined };
}
