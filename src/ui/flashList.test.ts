// biome-ignore lint/style/noRestrictedImports: the guard is held against the package as it is
import { RecyclerViewManager } from '@shopify/flash-list/dist/recyclerview/RecyclerViewManager';
import { expect, test } from 'vitest';
import './flashList';

test('the place of a row that has just gone is asked for without harm', () => {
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
  expect(list([row]).getLayout(0)).toBe(row);
  expect(list([row]).getLayout(1)).toMatchObject({ width: 0, height: 0 });
});

test('a list out of sight, which a browser gives no size, keeps its rows and their places', () => {
  const data = Array.from({ length: 40 }, (_, at) => at);
  const list = new RecyclerViewManager({ data, renderItem: null, horizontal: true });
  const layOut = (screen: number, row: number) => {
    list.updateLayoutParams({ width: screen, height: row }, 0);
    const rows = Array.from(list.getRenderStack().values(), ({ index }) => ({
      index,
      dimensions: { width: row, height: row },
    }));
    return list.modifyChildrenLayout(rows, data.length);
  };
  for (let pass = 0; pass < 10; pass++) layOut(400, 100);
  const mounted = list.getRenderStack().size;
  expect(mounted).toBeGreaterThan(3);

  expect(layOut(0, 0)).toBe(false);
  expect(list.getLayout(3)).toMatchObject({ x: 300, width: 100 });
  expect(list.getRenderStack().size).toBe(mounted);
});
