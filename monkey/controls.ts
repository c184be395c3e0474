import type { Page } from '@playwright/test';
import type { Form } from '../tests/browser/forms';

export type Control = { label: string; x: number; y: number };

/** What somebody in front of the screen can press: nothing that is covered or out of sight. */
export const controlsIn = (page: Page): Promise<Control[]> =>
  page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>('[role]')].flatMap((element) => {
      if (!/^(button|link|tab|radio|switch|menuitem|checkbox)$/.test(element.getAttribute('role') ?? ''))
        return [];
      const { left, top, width, height } = element.getBoundingClientRect();
      const [x, y] = [left + width / 2, top + height / 2];
      const hit = document.elementFromPoint(x, y);
      if (!hit || !(element.contains(hit) || hit.contains(element))) return [];
      if (element.getAttribute('aria-disabled') === 'true') return [];
      return { label: element.getAttribute('aria-label') ?? element.textContent ?? '', x, y };
    }),
  );

/** A finger on touch screens; on a TV the remote, once the focus is there. */
export async function pressAt(page: Page, form: Form, { x, y }: Control): Promise<void> {
  if (!form.startsWith('tv')) return page.mouse.click(x, y);
  await page.evaluate(
    ([left = 0, top = 0]) =>
      document.elementFromPoint(left, top)?.closest<HTMLElement>('[tabindex], [role]')?.focus(),
    [x, y],
  );
  await page.keyboard.press('Enter');
}

/** Whether something on the screen says that it is still loading. */
export const isLoading = (page: Page): Promise<boolean> =>
  page
    .evaluate(() =>
      [...document.querySelectorAll('[role="progressbar"]')].some((element) => {
        const { left, top, width, height } = element.getBoundingClientRect();
        const hit = document.elementFromPoint(left + width / 2, top + height / 2);
        return !!hit && (element.contains(hit) || hit.contains(element));
      }),
    )
    // Asked while the page itself is changing.
    .catch(() => true);

/** What the app keeps on this device in the clear, by its keys. */
export const savedValues = (page: Page): Promise<Record<string, string>> =>
  page.evaluate(async () => {
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
    const [{ name = '' } = {}] = await indexedDB.databases();
    const database = await done(indexedDB.open(name));
    const values = database.transaction('values').objectStore('values');
    const [keys, texts] = await Promise.all([done(values.getAllKeys()), done(values.getAll())]);
    database.close();
    return Object.fromEntries(keys.map((key, at) => [(key as string[])[1], texts[at]]));
  });
