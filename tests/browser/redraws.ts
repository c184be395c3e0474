import type { Page } from '@playwright/test';

type Fiber = {
  type: unknown;
  flags: number;
  child: Fiber | null;
  sibling: Fiber | null;
  alternate: Fiber | null;
};
type Tally = { redrawn: number; mounted: number };

/** Counts the components that React draws anew or mounts. Call it before the page is opened. */
export async function countRedraws(page: Page): Promise<() => Promise<Tally>> {
  await page.addInitScript(() => {
    const PERFORMED_WORK = 1;
    const tally: Tally = { redrawn: 0, mounted: 0 };
    const visit = (first: Fiber | null) => {
      for (let fiber = first; fiber; fiber = fiber.sibling) {
        const before = fiber.alternate;
        if (fiber.type && typeof fiber.type !== 'string') {
          if (!before) tally.mounted++;
          else if (fiber.flags & PERFORMED_WORK) tally.redrawn++;
        }
        if (fiber.child !== before?.child) visit(fiber.child);
      }
    };
    const hook = {
      supportsFiber: true,
      renderers: new Map(),
      inject: () => 1,
      onScheduleFiberRoot() {},
      onPostCommitFiberRoot() {},
      onCommitFiberUnmount() {},
      onCommitFiberRoot: (_id: number, root: { current: Fiber }) => visit(root.current),
    };
    Object.assign(window, { __REACT_DEVTOOLS_GLOBAL_HOOK__: hook, tally });
  });
  return () =>
    page.evaluate(() => {
      const { tally } = window as unknown as { tally: Tally };
      const counted = { ...tally };
      Object.assign(tally, { redrawn: 0, mounted: 0 });
      return counted;
    });
}
