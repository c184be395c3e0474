import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { useNavigationContainerRef } from 'expo-router';
import { useSyncExternalStore } from 'react';
import { describeError } from '@/accounts/errors';
import { useApi } from '@/accounts/session';
import { scopeKey } from '@/api/cache';
import { useDownloadStatus } from '@/downloads/hooks';
import { useOpenItem } from '@/navigation/openItem';
import { useCanEditPlaylist } from '@/playlists/rights';
import {
  actionsFor,
  actionTitle,
  type ItemAction,
  type ItemActionContext,
  itemActions,
} from '@/registry/itemActions';
import { toast } from '@/ui/toast';
import { itemActionApp } from './app';
import { registerBuiltinItemActions } from './builtin';
import { useIsFavourite } from './favourites';

registerBuiltinItemActions();

const FACTS_FRESH_MS = 5 * 60_000;

/** Where the item lies on the server, while an action asks for that. */
function useItemFacts(id: string | undefined, actions: readonly ItemAction[]): ItemActionContext['facts'] {
  const { scope } = useApi();
  const load = actions.find(({ loadFacts }) => loadFacts)?.loadFacts;
  const { data } = useQuery({
    queryKey: [...scopeKey(scope), 'itemFacts', id ?? ''],
    queryFn: () => load?.(id ?? '') ?? {},
    staleTime: FACTS_FRESH_MS,
    enabled: !!load && !!id,
  });
  return data;
}

/** What can be done with an item. `here`: the id of the item whose page shows the actions, if one does. */
export function useItemActions(item: BaseItemDto, here?: string) {
  const account = useApi();
  const openItem = useOpenItem();
  const navigation = useNavigationContainerRef();
  const download = useDownloadStatus(item.Id, item.PartCount);
  const canEditPlaylist = useCanEditPlaylist(item);
  const IsFavorite = useIsFavourite(account.userId, item);
  const registered = useSyncExternalStore(itemActions.subscribe, itemActions.list);
  const facts = useItemFacts(item.Id, registered);

  const isOpen = (id: string | undefined) => {
    const route = navigation.getCurrentRoute() as { params?: { id?: string } } | undefined;
    return !!id && route?.params?.id === id;
  };
  const context: ItemActionContext = {
    item: item.UserData ? { ...item, UserData: { ...item.UserData, IsFavorite } } : item,
    app: itemActionApp({ account, openItem, isOpen, download, canEditPlaylist }),
    platform: 'android',
    facts,
    here,
  };
  return {
    actions: actionsFor(context, { list: () => registered }),
    app: context.app,
    titleOf: (action: ItemAction) => actionTitle(action, context),
    async run(action: ItemAction): Promise<void> {
      try {
        await action.run(context);
      } catch (error) {
        toast(describeError(error).title);
      }
    },
  };
}
