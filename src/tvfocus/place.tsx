import { type ReactNode, use, useLayoutEffect, useRef, useState } from 'react';
import { View } from 'react-native';
import { inheritFocus, type TvPageHandle } from './engine';
import { TvPageContext } from './page';

type KeyOf<Item> = (item: Item, index: number) => string;

/** Knows where in a list the focus is. */
export class FocusPlace {
  private readonly cells = new Map<string, View>();
  private held: { key: string; index: number } | null = null;

  constructor(private readonly page: TvPageHandle | null) {}

  add(key: string, cell: View): () => void {
    this.cells.set(key, cell);
    return () => {
      if (this.cells.get(key) === cell) this.cells.delete(key);
    };
  }

  cell(key: string): View | undefined {
    return this.cells.get(key);
  }

  hold(key: string, index: number): void {
    if (!this.page) return;
    this.page.keeper.current = this;
    this.held = { key, index };
  }

  /**
   * The focus stays with its item when that moves, and with its place when the item is gone.
   * Tells where that is; null when the page's focus isn't in this list.
   */
  follow<Item>(items: readonly Item[], keyOf: KeyOf<Item>): number | null {
    const { held, page } = this;
    if (!held || page?.keeper.current !== this || !items.length) return null;
    const isHeld = (item: Item | undefined, index: number) => !!item && keyOf(item, index) === held.key;
    if (isHeld(items[held.index], held.index)) return held.index;
    const moved = items.findIndex(isHeld);
    const index = moved < 0 ? Math.min(held.index, items.length - 1) : moved;
    const heir = this.cells.get(keyOf(items[index] as Item, index));
    if (heir) {
      // The place of an item that is gone stays the same until the focus is there: meanwhile others may come and go.
      if (moved >= 0) this.held = { key: held.key, index };
      inheritFocus(page, heir);
    }
    return index;
  }
}

/** For a list whose items may go while one of them has the focus, also while the page is behind another. */
export function useFocusPlace<Item>(items: readonly Item[], keyOf: KeyOf<Item>): FocusPlace {
  const page = use(TvPageContext);
  const [place] = useState(() => new FocusPlace(page));
  useLayoutEffect(() => {
    place.follow(items, keyOf);
  });
  return place;
}

type FocusCellProps = { place: FocusPlace; id: string; index: number; children: ReactNode };

/** Around each item of such a list. */
export function FocusCell({ place, id, index, children }: FocusCellProps) {
  const cell = useRef<View>(null);
  useLayoutEffect(() => (cell.current ? place.add(id, cell.current) : undefined), [place, id]);
  return (
    // Android asks for its focus by the view, which mustn't be collapsed.
    <View ref={cell} collapsable={false} onFocus={() => place.hold(id, index)}>
      {children}
    </View>
  );
}
