import type { Page } from '@playwright/test';

type Clock = { pressed: number; shown: number; source: string };

/** Notes when a key or button was pressed last, and when a video then showed its first picture. */
function noteFirstPicture(): void {
  const clock: Clock = { pressed: 0, shown: 0, source: '' };
  Object.assign(window, { clock });
  for (const press of ['pointerup', 'keydown'])
    addEventListener(press, ({ timeStamp }) => Object.assign(clock, { pressed: timeStamp, shown: 0 }), true);
  const create = document.createElement;
  document.createElement = function createElement(this: Document, ...asked: [string]) {
    const element = create.apply(this, asked);
    if (element instanceof HTMLVideoElement)
      element.addEventListener('loadstart', () =>
        element.requestVideoFrameCallback(() => {
          Object.assign(clock, { shown: performance.now(), source: element.currentSrc });
        }),
      );
    return element;
  } as typeof create;
}

/** From the next page that it opens on. */
export const watchPictures = (page: Page) => page.addInitScript(noteFirstPicture);

/** How long after the last press the first picture came, and of which file. */
export async function firstPicture(page: Page): Promise<{ ms: number; source: string }> {
  await page.waitForFunction(() => (window as unknown as { clock: Clock }).clock.shown > 0);
  const { pressed, shown, source } = await page.evaluate(() => (window as unknown as { clock: Clock }).clock);
  return { ms: shown - pressed, source };
}
