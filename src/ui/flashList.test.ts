// biome-ignore lint/style/noRestrictedImports: the guard is held against the package as it is
import { RecyclerViewManager } from '@shopify/flash-list/dist/recyclerview/RecyclerViewManager';
import { expect, test } from 'vitest';

test('the place of a row that has just gone is asked for without harm', async () => {
  type Manager = InstanceType<typeof RecyclerViewManager>;
  const list = (layouts: object[]): Manager =>
    Object.assign(Object.create(RecyclerViewManager.prototype), {
      layoutManager: {
        getLayoutCount: () => layouts.length,
        getLayout(index: number) {
          if (!layouts[index]) throw new Error('index out of bounds, not enough layouts');
          return layouts[index];
        },
      },
    });
  const row = { x: 10, y: 0, width: 5, height: 5 };
  // As long as this throws, the package needs the guard.
  expect(() => list([row]).getLayout(1)).toThrow();
  await import('./flashList');
  expect(list([row]).getLayout(0)).toBe(row);
  expect(list([row]).getLayout(1)).toMatchObject({ width: 0, height: 0 });
});
