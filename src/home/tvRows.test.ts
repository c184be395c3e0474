import type { ScrollView, View } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';
import { expect, test, vi } from 'vitest';
import { TvRows } from './tvRows';

async function openHome() {
  const tops: Record<string, number> = { hero: 0, begun: 124, nextUp: 523, latest: 1037 };
  const rows = new TvRows({} as SharedValue<number>);
  rows.column.current = {} as View;
  const views = Object.keys(tops).map((name) => {
    const measureLayout = (_: unknown, done: (x: number, top: number) => void) =>
      queueMicrotask(() => done(0, tops[name] ?? 0));
    return { name, measureLayout } as unknown as View;
  });
  const leave = views.map((current) => rows.track({ current }));
  await new Promise<number>((onMeasured) => rows.set({ onMeasured }));
  return { tops, rows, views, leave };
}

test('the focus of a row that goes is the next one’s, also when the page above gets shorter with it', async () => {
  const { tops, rows, views, leave } = await openHome();
  const onSuccessor = vi.fn();
  rows.succeedBy(onSuccessor);
  rows.scrollTo(views[1] as View);
  Object.assign(tops, { nextUp: 116, latest: 515 });
  leave[1]?.();
  await vi.waitFor(() => expect(onSuccessor).toHaveBeenCalledWith(views[2]));
});

test('a row with the focus stays in view when one above it goes', async () => {
  const { tops, rows, views, leave } = await openHome();
  const scrollTo = vi.fn();
  rows.scrollView.current = { scrollTo } as unknown as ScrollView;
  rows.scrollTo(views[3] as View);
  await vi.waitFor(() => expect(rows.target).toBe(1037));
  tops.latest = 515;
  leave[2]?.();
  await vi.waitFor(() => expect(scrollTo).toHaveBeenCalledWith({ y: 515, animated: false }));
});
