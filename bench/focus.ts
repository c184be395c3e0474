/*
 * Measures what one step of the focus costs on a page of shelves, in both TV forms and on a slowed
 * processor. Redraws are counted for a single key press first; only then is the timing listener
 * installed and a longer series of presses played. The page itself collects the times in a global
 * array, which is fetched once after the last press, so the driver's round trips don't count.
 */
import type { Page } from '@playwright/test';
import { browserApp } from '../scripts/lib/browserApp';
import { type Form, startAddress } from '../tests/browser/forms';
import { countRedraws } from '../tests/browser/redraws';
import type { Row } from './row';

/** As the other benches: closer to a TV than the computer that runs this, which also has to paint without a graphics chip. */
const SLOWED = 4;
/** A quick thumb on the remote. */
const PRESS_EVERY_MS = 200;
/**
 * Eight rounds make 40 presses. At one tile or shelf each, the focus ends 24 tiles further right
 * and 16 shelves down, still inside the 20 shelves of 100.
 */
const PRESSES = ['ArrowRight', 'ArrowRight', 'ArrowDown', 'ArrowRight', 'ArrowDown'];
const ROUNDS = 8;

/** From each arrow key to the end of the first frame that shows the newly focused tile growing. */
async function timeFocus(page: Page): Promise<() => Promise<number[]>> {
  await page.evaluate(() => {
    const times: number[] = [];
    Object.assign(window, { focusTimes: times });
    // Animation frame callbacks run before the paint. A message posted from one is handled as a
    // task of its own, which normally comes after that frame.
    const frame = new MessageChannel();
    let pressedAt = 0;
    const widthOf = (view: Element | null | undefined) => view?.getBoundingClientRect().width ?? 0;
    // The tile's first child grows while the tile keeps its width, and the measured box includes
    // transforms. With nothing focused both widths are 0, so the answer is no.
    const isShown = (tile: Element | null) => widthOf(tile?.firstElementChild) > widthOf(tile) + 0.2;
    // Looks again frame by frame until the focused tile has begun to grow.
    frame.port1.onmessage = () => {
      if (isShown(document.activeElement)) times.push(performance.now() - pressedAt);
      else look();
    };
    const look = () => requestAnimationFrame(() => frame.port2.postMessage(0));
    addEventListener(
      'keydown',
      (event) => {
        // The event's own time runs on the clock of performance.now(), so waiting before the
        // handler counts too.
        pressedAt = event.timeStamp;
        look();
      },
      true,
    );
  });
  return () => page.evaluate(() => (window as unknown as { focusTimes: number[] }).focusTimes);
}

async function measure(page: Page, form: Form): Promise<Row[]> {
  const redraws = await countRedraws(page);
  await page.goto(startAddress(form, '/dev/gallery?group=Shelves'));
  await page.getByLabel('Shelf 20, tile 1', { exact: true }).waitFor({ state: 'attached' });
  await page.getByLabel('Shelf 1, tile 1', { exact: true }).focus();
  await page.keyboard.press('ArrowRight');
  await page.waitForTimeout(2000);

  // The result of this call is dropped; the row uses the counts fetched after the single press
  // below.
  await redraws();
  await page.keyboard.press('ArrowRight');
  await page.waitForTimeout(1000);
  const { redrawn, mounted } = await redraws();

  const times = await timeFocus(page);
  for (let round = 0; round < ROUNDS; round++) {
    for (const key of PRESSES) {
      await page.keyboard.press(key);
      await page.waitForTimeout(PRESS_EVERY_MS);
    }
  }
  await page.waitForTimeout(1000);
  const sorted = (await times()).sort((a, b) => a - b);
  // Takes the element at or below the share: of 40 times, 0.5 gives index 19 and 0.95 gives index
  // 37. An empty list gives NaN.
  const at = (share: number) => Math.round(sorted[Math.floor(share * (sorted.length - 1))] ?? Number.NaN);
  const tiles = await page.getByLabel(/^Shelf \d+, tile/).count();
  return [
    {
      name: `Key to focus painted, ${form}`,
      value: at(0.5),
      unit: 'ms',
      note: `${at(0.95)} ms for 95 % of ${sorted.length} presses; 20 shelves of 100, ${tiles} tiles mounted`,
    },
    {
      name: `Redraws for a focus move, ${form}`,
      value: redrawn,
      unit: '',
      note: `parts of the two tiles; ${mounted} mounted`,
    },
  ];
}

/** A remote on a page full of shelves. */
export async function focusBench(): Promise<Row[]> {
  const app = await browserApp({ slowed: SLOWED, gallery: true });
  try {
    const rows: Row[] = [];
    for (const form of ['tv', 'tv-classic'] as const) {
      const { page, context } = await app.open(form);
      page.setDefaultTimeout(120_000);
      rows.push(...(await measure(page, form)));
      // Closed before the next form opens, so that two pages never compete for the processor.
      await context.close();
    }
    return rows;
  } finally {
    await app.close();
  }
}
