import type { ScrollView, View } from 'react-native';
import { expect, test, vi } from 'vitest';
import { PageScroller } from './pageScroller';

const viewAt = (top: number) =>
  ({
    measureLayout: (_: unknown, done: (x: number, top: number, width: number, height: number) => void) =>
      done(0, top, 100, 100),
  }) as unknown as View;

const turn = () => new Promise((done) => setTimeout(done, 10));

test.each([
  ['a row that goes as soon as the focus has left it', true],
  ['a row that the focus only passed quickly', false],
])('%s hands the focus to none', async (_, rests) => {
  const page = new PageScroller();
  const inner = { measure() {} } as unknown as View;
  page.drive(() => ({ getInnerViewRef: () => inner }) as unknown as ScrollView, vi.fn());
  const onSuccessor = vi.fn();
  page.succeedBy(onSuccessor);
  const [tab, row, tile, others] = [viewAt(0), viewAt(100), viewAt(110), viewAt(300)];
  const leave = page.track({ current: row });
  page.track({ current: others });
  await turn();

  page.request({ row });
  page.request({ target: tile });
  if (rests) await turn();
  page.request({ target: tab });
  if (!rests) await turn();
  leave();
  await turn();
  expect(onSuccessor).not.toHaveBeenCalled();
});
