import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useEffect } from 'react';
import { create } from 'zustand';
import { useOpenItemId } from '@/navigation/params';
import { isTV } from '@/theme/flags';
import { useTvRemote } from '@/tvfocus/remote';
import { ItemActionSheet } from './actionSheet';

type ItemMenu = { item: BaseItemDto | null; open: boolean };

const useMenu = create<ItemMenu>()(() => ({ item: null, open: false }));

/** Shows what can be done with an item: for long presses and "more" buttons. */
export const openItemMenu = (item: BaseItemDto): void => useMenu.setState({ item, open: true });

const close = () => useMenu.setState({ open: false });
const forget = () => useMenu.setState({ item: null, open: false });

let openFocused: (() => void) | null = null;

/** For a view with a menu of its own: with the focus in it, a remote's menu key opens that. */
export const onMenuKey = (open: () => void) =>
  isTV
    ? {
        onFocus: () => {
          openFocused = open;
        },
        onBlur: () => {
          openFocused = null;
        },
      }
    : null;

/** For the view that stands for an item. */
export const menuKeyFor = (item: BaseItemDto) => onMenuKey(() => openItemMenu(item));

/** Draws the item menu, above every screen. */
export function ItemMenuHost() {
  const { item, open } = useMenu();
  useTvRemote(true, ({ eventType }) => {
    if (eventType === 'menu') openFocused?.();
  });
  const here = useOpenItemId();
  // It goes with the account, whose item this is.
  useEffect(() => forget, []);
  return item && <ItemActionSheet item={item} visible={open} here={here} onClose={close} />;
}
