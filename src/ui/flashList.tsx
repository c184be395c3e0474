// biome-ignore lint/style/noRestrictedImports: the one place that takes it from the package
import { type FlashListProps, type FlashListRef, FlashList as PlainFlashList } from '@shopify/flash-list';
// biome-ignore lint/style/noRestrictedImports: as above
import { RecyclerViewManager } from '@shopify/flash-list/dist/recyclerview/RecyclerViewManager';
import type { Ref } from 'react';

// biome-ignore lint/style/noRestrictedImports: as above
export { useFlashListContext } from '@shopify/flash-list';
export type { FlashListRef };

const NOWHERE = { x: 0, y: 0, width: 0, height: 0 };

/** The package asks for the places of rows that have just gone, and would throw. */
RecyclerViewManager.prototype.getLayout = function (index) {
  return this.tryGetLayout(index) ?? { ...NOWHERE };
};

const { updateLayoutParams, modifyChildrenLayout } = RecyclerViewManager.prototype;
const outOfSight = new WeakSet<RecyclerViewManager<unknown>>();

type Guess = { defaultValue: number };
type Layouts = { widthAverageWindow: Guess; heightAverageWindow: Guess };

/** The package takes an unseen row for 200 high, and comes back for what then is missing on the screen. */
function expectRows(manager: RecyclerViewManager<unknown>): void {
  const { horizontal, overrideProps } = manager.props;
  const { layoutManager } = manager as unknown as { layoutManager: Layouts };
  const guess = horizontal ? layoutManager.widthAverageWindow : layoutManager.heightAverageWindow;
  guess.defaultValue = overrideProps?.rowSize ?? guess.defaultValue;
}

/** A page out of sight has no size in a browser. Its lists would mount more rows to fill it, and lose their places. */
RecyclerViewManager.prototype.updateLayoutParams = function (size, offset) {
  if (size.width || size.height) {
    outOfSight.delete(this);
    updateLayoutParams.call(this, size, offset);
    expectRows(this);
  } else outOfSight.add(this);
};
RecyclerViewManager.prototype.modifyChildrenLayout = function (sizes, count) {
  if (!outOfSight.has(this)) return modifyChildrenLayout.call(this, sizes, count);
  if (this.hasLayout()) modifyChildrenLayout.call(this, [], count);
  return false;
};

/** As many rows as a screen holds are measured at once, not two after two. */
const AT_ONCE = 10;

export type ListProps<Item> = FlashListProps<Item> & {
  ref?: Ref<FlashListRef<Item>>;
  /** How much of the list's length a row takes, with the gap after it. */
  rowSize: number;
};

/** A list of which only the rows near the screen are mounted. It may get shorter at any moment. */
export function FlashList<Item>({ renderItem, rowSize, ...list }: ListProps<Item>) {
  return (
    <PlainFlashList
      {...list}
      overrideProps={{ initialDrawBatchSize: AT_ONCE, rowSize }}
      renderItem={(row) => (row.item === undefined ? null : (renderItem?.(row) ?? null))}
    />
  );
}
