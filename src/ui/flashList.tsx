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

/** A list of which only the rows near the screen are mounted. It may get shorter at any moment. */
export function FlashList<Item>({
  renderItem,
  ...list
}: FlashListProps<Item> & { ref?: Ref<FlashListRef<Item>> }) {
  return (
    <PlainFlashList
      {...list}
      renderItem={(row) => (row.item === undefined ? null : (renderItem?.(row) ?? null))}
    />
  );
}
