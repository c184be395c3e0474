// biome-ignore lint/style/noRestrictedImports: the one place that takes it from the package
import { type FlashListProps, type FlashListRef, FlashList as PlainFlashList } from '@shopify/flash-list';
// biome-ignore lint/style/noRestrictedImports: as above
import { RecyclerViewManager } from '@shopify/flash-list/dist/recyclerview/RecyclerViewManager';
import type { Ref } from 'react';

const NOWHERE = { x: 0, y: 0, width: 0, height: 0 };

/** The package asks for the places of rows that have just gone, and would throw. */
RecyclerViewManager.prototype.getLayout = function (index) {
  return this.tryGetLayout(index) ?? { ...NOWHERE };
};

const { updateLayoutParams, modifyChildrenLayout } = RecyclerViewManager.prototype;
const outOfSight = new WeakSet<RecyclerViewManager<unknown>>();

/** A page out of sight has no size in a browser. Its lists would mount more rows to fill it, and lose their places. */
RecyclerViewManager.prototype.updateLayoutParams = function (size, offset) {
  if (size.width || size.height) {
    outOfSight.delete(this);
    updateLayoutParams.call(this, size, offset);
  } else outOfSight.add(this);
};
RecyclerViewManager.prototype.modifyChildrenLayout = function (sizes, count) {
  if (!outOfSight.has(this)) return modifyChildrenLayout.call(this, sizes, count);
  if (this.hasLayout()) modifyChildrenLayout.call(this, [], count);
  return false;
};

/** As many rows as a screen holds are measured at once, not two after two. */
const AT_ONCE = { initialDrawBatchSize: 10 };

/** A list of which only the rows near the screen are mounted. It may get shorter at any moment. */
export function FlashList<Item>({
  renderItem,
  ...list
}: FlashListProps<Item> & { ref?: Ref<FlashListRef<Item>> }) {
  return (
    <PlainFlashList
      {...list}
      overrideProps={AT_ONCE}
      renderItem={(row) => (row.item === undefined ? null : (renderItem?.(row) ?? null))}
    />
  );
}
