import { createContext, type ReactNode, type RefObject, use, useLayoutEffect, useRef, useState } from 'react';
import { View, type ViewStyle } from 'react-native';
import { isTV } from '@/theme/flags';
import { hasLostFocus, inheritFocus, type TvPageHandle } from './engine';
import { TvPageContext } from './page';

type KeyOf<Item> = (item: Item, index: number) => string;

/** The key of what stands for a list's items while they load. */
const LOADING = 'loading';
/** What had the focus went with its whole list, or its page still loads as one: the next list to come takes over. */
const NEXT_LIST = {};

const awaitNextList = (page: TvPageHandle) => {
  page.keeper.current = NEXT_LIST;
};

/** Knows where in a list the focus is. */
export class FocusPlace {
  private readonly cells = new Map<string, View>();
  private held: { key: string; index: number } | null = null;
  private isNew = true;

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

  leave(): void {
    if (this.page?.keeper.current === this) awaitNextList(this.page);
  }

  /**
   * The focus stays with its item when that moves, and with its place when the item is gone. What stands for the items
   * leaves it to the one at `startAt`.
   * Tells where that is; null when the page's focus isn't in this list.
   */
  follow<Item>(items: readonly Item[], keyOf: KeyOf<Item>, startAt = 0): number | null {
    const { page } = this;
    const isNext = this.isNew && page?.keeper.current === NEXT_LIST && hasLostFocus();
    if (isNext && (items.length || this.cells.size)) this.hold(LOADING, 0);
    this.isNew = false;
    const { held } = this;
    if (!held || page?.keeper.current !== this) return null;
    if (!items.length) {
      const standIn = [...this.cells.values()].at(-1);
      if (standIn && hasLostFocus()) inheritFocus(page, standIn);
      return null;
    }
    const isHeld = (item: Item | undefined, index: number) => !!item && keyOf(item, index) === held.key;
    if (isHeld(items[held.index], held.index)) return held.index;
    const moved = items.findIndex(isHeld);
    const place = held.key === LOADING ? startAt : held.index;
    const index = moved < 0 ? Math.min(place, items.length - 1) : moved;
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
export function useFocusPlace<Item>(
  items: readonly Item[],
  keyOf: KeyOf<Item>,
  startAt?: number,
): FocusPlace {
  const page = use(TvPageContext);
  const [place] = useState(() => new FocusPlace(page));
  useLayoutEffect(() => () => place.leave(), [place]);
  useLayoutEffect(() => {
    place.follow(items, keyOf, startAt);
  });
  return place;
}

/** Around what stands for a list's items while they load: the focus goes from there to the items. */
export const LoadingList = createContext<FocusPlace | null>(null);

/** For the control that keeps the focus where something loads. */
export function useLoadingFocus(control: RefObject<View | null>): () => void {
  const page = use(TvPageContext);
  const list = use(LoadingList);
  useLayoutEffect(
    () => (list && control.current ? list.add(LOADING, control.current) : undefined),
    [list, control],
  );
  return () => {
    if (list) list.hold(LOADING, 0);
    else if (page) awaitNextList(page);
  };
}

type LoadingPartProps = { isLoading: boolean; style?: ViewStyle; children: ReactNode };

/** Around a part of a page that loads as one: the focus goes from what stands for it to what comes first there. */
export const LoadingPart = isTV ? TvLoadingPart : ({ children }: LoadingPartProps) => children;

const WHOLE = ['whole'];

function TvLoadingPart({ isLoading, style, children }: LoadingPartProps) {
  const place = useFocusPlace(isLoading ? [] : WHOLE, String);
  const part = useRef<View>(null);
  useLayoutEffect(() => (part.current ? place.add('whole', part.current) : undefined), [place]);
  return (
    <LoadingList value={place}>
      <View ref={part} collapsable={false} style={style}>
        {children}
      </View>
    </LoadingList>
  );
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
