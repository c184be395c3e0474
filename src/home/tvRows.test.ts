import type { View } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';
import { expect, test, vi } from 'vitest';
import { TvRows } from './tvRows';

test('the focus of a row that goes is the next one’s, also when the page above gets shorter with it', async () => {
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
  const onSuccessor = vi.fn();
  rows.succeedBy(onSuccessor);
  rows.scrollTo(views[1] as View);
  Object.assign(tops, { nextUp: 116, latest: 515 });
  leave[1]?.();
  await vi.waitFor(() => expect(onSuccessor).toHaveBeenCalledWith(views[2]));
});
