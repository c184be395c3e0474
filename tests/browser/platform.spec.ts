/*
 * Drives small scenes in a real browser with keys and touch, and checks focus, dialogs, paging,
 * history and storage. Most tests open a scene, act on it, and compare either the names that took
 * the focus or the entries that the scene wrote to its log. The log lives in the page and is
 * emptied by reading, so each check sees only what came after the one before it.
 */
import { expect, type Page, test } from '@playwright/test';
import { servePlatformPage } from './platform/bundle';

test.use({ viewport: { width: 1280, height: 720 } });

/**
 * The scene is mounted by a script, after the stores are ready, so a loaded page is not enough:
 * the first button tells that it is there.
 */
async function open(page: Page, scene: string, device = 'tv') {
  const origin = await servePlatformPage(page.context());
  await page.goto(`${origin}/${scene}?device=${device}`);
  await page.getByRole('button').first().waitFor();
}

/**
 * An input has no text content, so it is told by its tag, as `INPUT`.
 */
const focused = (page: Page) =>
  page.evaluate(() => document.activeElement?.textContent || document.activeElement?.tagName || '');

/**
 * Presses the keys one by one and notes the focus after each. `Right` becomes `ArrowRight`, while
 * `Enter` is sent as it stands. Names are joined by spaces, so the name `ask inside` looks like
 * two entries in the result.
 */
async function walk(page: Page, keys: string) {
  const seen: string[] = [];
  for (const key of keys.split(' ')) {
    await page.keyboard.press(key.length > 1 && !/^(Up|Down|Left|Right)$/.test(key) ? key : `Arrow${key}`);
    seen.push(await focused(page));
  }
  return seen.join(' ');
}

test('arrow keys move by what lies next, guides remember, and a trapped side holds', async ({ page }) => {
  await open(page, 'grid');
  await page.getByRole('button', { name: 'a1' }).focus();
  // The third Right stays on a3 although the key `outside` lies beyond it: the guide around the
  // rows traps that side.
  expect(await walk(page, 'Right Right Right Down Down Left')).toBe('a2 a3 a3 b3 c3 c2');
  // Left from c1 gives menu1, the first of its guide, though menu3 is level with c1. Right then
  // returns to c1, where the focus last was, and the next Left finds menu2 for the same reason.
  expect(await walk(page, 'Left Left Down Right')).toBe('c1 menu1 menu2 c1');
  expect(await walk(page, 'Left')).toBe('menu2');
});

test('the focus passes by what is hidden or covered but not by what fades in, and leaves a text at its ends', async ({
  page,
}) => {
  await open(page, 'obstacles');
  expect(await focused(page)).toBe('start');
  // `fading` has no opacity yet takes the focus. The next Down skips `covered` and `hidden` and
  // lands in the field, and Left does not lead out of it.
  expect(await walk(page, 'Down Down Left Down Up')).toBe('fading INPUT INPUT end INPUT');
  // The space must arrive in the field as a character and not be taken for a press.
  await page.keyboard.type('x y');
  await expect(page.getByRole('textbox')).toHaveValue(/x y/);
});

test('a view that the user can scroll follows the focus; one that the app scrolls is left to it', async ({
  page,
}) => {
  await open(page, 'scrolling');
  await page.getByRole('button', { name: 'free0' }).focus();
  // A key takes 100 px with its margins and the view is 400 px high, so free5, at 500 to 600 px,
  // is seen only if the view has scrolled.
  await walk(page, 'Down Down Down Down Down');
  await expect(page.getByRole('button', { name: 'free5' })).toBeInViewport({ ratio: 1 });
  await page.getByRole('button', { name: 'driven0' }).focus();
  // The focus goes on to driven6, which lies below the visible part, and still `scrollTop` stays
  // 0.
  expect(await walk(page, 'Down Down Down Down Down Down')).toMatch(/driven6$/);
  expect(await page.getByTestId('driven').evaluate((view) => view.scrollTop)).toBe(0);
});

/**
 * `splice(0)` returns the entries and empties the log in one step, so none can slip in between.
 */
const log = (page: Page) => page.evaluate(() => scene.log.splice(0));

test('an alert takes the keys, answers, and gives the focus back', async ({ page }) => {
  await open(page, 'dialogs');
  await page.getByRole('button', { name: 'ask' }).first().focus();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alertdialog')).toBeVisible();
  expect(await focused(page)).toBe('Cancel');
  // Throws away what the opening of the alert has logged.
  await log(page);
  // Right goes from Cancel to Remove, Up finds nothing and stays, and Enter answers and returns
  // the focus to `ask`.
  expect(await walk(page, 'Right Up Enter')).toBe('Remove Remove ask');
  // Nothing but the answer: the keys pressed inside the alert did not reach the scene's own
  // listener.
  expect(await log(page)).toEqual(['remove']);

  await page.keyboard.press('Enter');
  await page.keyboard.press('Escape');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  // Escape is told as a dismissal, neither as `cancel` nor as `back`. The `select 1` comes from
  // the Enter that opened the alert.
  expect(await log(page)).toEqual(['select 1', 'dismissed']);
  // With the alert gone, the same kind of key reaches the scene's own handler.
  await page.keyboard.press('Backspace');
  expect(await log(page)).toEqual(['back']);
});

test('one press of Back closes one thing', async ({ page }) => {
  await open(page, 'dialogs');
  await page.getByRole('button', { name: 'sheet' }).focus();
  await page.keyboard.press('Enter');
  // `exact` is needed because `inside` is also part of the name `ask inside`.
  await expect(page.getByRole('button', { name: 'inside', exact: true })).toBeFocused();
  expect(await walk(page, 'Down Enter')).toBe('ask inside Cancel');
  // Two layers are open, the alert above the sheet. Escape may close only the upper one, Backspace
  // then the sheet, and the scene's handler must hear neither.
  await page.keyboard.press('Escape');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await expect(page.getByRole('dialog')).toBeVisible();
  await page.keyboard.press('Backspace');
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(page.getByRole('button', { name: 'sheet' })).toBeFocused();
  expect(await log(page)).not.toContain('back');
});

test('a long press is told once, and presses nothing when it ends', async ({ page }) => {
  await open(page, 'dialogs');
  await page.getByRole('button', { name: 'sheet' }).focus();
  await page.keyboard.down('Enter');
  await expect(page.getByRole('button', { name: 'inside', exact: true })).toBeFocused();
  // A second `down` without an `up` is sent as a key repeat. The sheet is open by now and the
  // focus is on `inside`, so a repeat or a release taken for a press would log `press inside`.
  await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  expect(await log(page)).toEqual(['longSelect 0', 'longSelect 1']);
  await page.keyboard.press('ArrowLeft');
  expect(await log(page)).toEqual(['left 1']);
});

test.describe('by touch', () => {
  test.use({ hasTouch: true });

  test('pages snap and tell which one is shown; pulling a list down refreshes it', async ({ page }) => {
    await open(page, 'lists', 'phone');
    expect(await log(page)).toEqual(['page 1']);
    // Raw touch events through the DevTools protocol, which only Chromium speaks; the
    // `touchscreen` of Playwright is made for taps, not for drags.
    const touch = await page.context().newCDPSession(page);
    const drag = async (from: [number, number], to: [number, number]) => {
      const at = ([x, y]: [number, number]) => ({ touchPoints: [{ x, y }] });
      await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', ...at(from) });
      // Ten even moves: from y 60 to y 300 the finger goes 24 px at a time.
      for (let step = 1; step <= 10; step++) {
        const x = from[0] + ((to[0] - from[0]) * step) / 10;
        const y = from[1] + ((to[1] - from[1]) * step) / 10;
        await touch.send('Input.dispatchTouchEvent', { type: 'touchMove', ...at([x, y]) });
      }
      await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
    };
    // A pull of 60 px is too short to refresh; the next one, of 240 px, is enough.
    await drag([200, 60], [205, 120]);
    expect(await log(page)).toEqual([]);
    await drag([200, 60], [205, 300]);
    await expect(page.getByRole('progressbar')).toBeInViewport();
    expect(await log(page)).toEqual(['refresh']);
    // The scene ends its refresh by itself after 300 ms.
    await expect(page.getByRole('progressbar')).not.toBeInViewport();
    await drag([60, 300], [380, 300]);
    await expect.poll(() => log(page)).toEqual(['page 0']);
  });
});

test('after a change of account Back and Forward find none of the pages before', async ({ page }) => {
  await open(page, 'grid');
  const left = await page.evaluate(async () => {
    for (const path of ['/film', '/playlist']) history.pushState(null, '', path);
    let followed = 0;
    // Added after the two pushes, and `pushState` fires no `popstate` anyway, so the count covers
    // only steps through the history that `forgetHistory` lets the page hear.
    addEventListener('popstate', () => {
      followed += 1;
    });
    await scene.forgetHistory();
    return { followed, pages: navigation.entries().map((entry) => new URL(entry.url ?? '').pathname) };
  });
  expect(left).toEqual({ followed: 0, pages: ['/', '/'] });
});

test('an address that is opened while the account still changes is the one that shows', async ({ page }) => {
  await open(page, 'grid');
  await page.evaluate(() => {
    history.pushState(null, '', '/film');
    // The page is too busy to get to the end of it.
    navigation.addEventListener('navigate', (event) =>
      event.intercept({ handler: () => new Promise(() => {}) }),
    );
    // Not awaited: the handler above never settles, and `evaluate` could wait for it until the
    // test times out.
    void scene.forgetHistory();
  });
  await expect(page).toHaveURL(/grid/);
  // Replacing only the scene keeps the origin and the `device` in the query.
  await page.goto(page.url().replace('grid', 'scrolling'));
  await expect(page.getByRole('button', { name: 'free0' })).toBeVisible();
});

test('a write that fails harms nobody', async ({ page }) => {
  await open(page, 'grid');
  await page.evaluate(() => {
    const { put } = IDBObjectStore.prototype;
    // A `function` and not an arrow, since `this` has to be the object store that the real `put`
    // is called on.
    IDBObjectStore.prototype.put = function (value, key) {
      if (value === 'too large') throw new DOMException('', 'QuotaExceededError');
      return put.call(this, value, key);
    };
    scene.store.set('a', 'kept');
    scene.store.set('a', 'too large');
    scene.other.set('b', 'kept');
  });
  // The running page goes on with the new value, although it could not be written. After the
  // reload the last value that was written is back, and the other store has lost nothing.
  expect(await page.evaluate(() => scene.store.getString('a'))).toBe('too large');
  await page.reload();
  await page.getByRole('button').first().waitFor();
  expect(await page.evaluate(() => [scene.store.getString('a'), scene.other.getString('b')])).toEqual([
    'kept',
    'kept',
  ]);
});

test('settings and secrets survive a reload, and no secret lies in the clear', async ({ page }) => {
  await open(page, 'grid');
  await page.evaluate(() => {
    const { store, secrets } = scene;
    store.set('theme', 'kept in the clear');
    secrets.setItem('token.1', 'hunter2 is the secret');
  });
  // Writing goes on after `set` has returned, so the reload waits at least until a database
  // exists.
  await page.waitForFunction(async () => (await indexedDB.databases()).length > 0);
  await page.reload();
  await page.getByRole('button').first().waitFor();
  const found = await page.evaluate(async () => {
    const { store, secrets } = scene;
    const db = await new Promise<IDBDatabase>((resolve) => {
      const request = indexedDB.open('quorvane TV');
      request.onsuccess = () => resolve(request.result);
    });
    // Gathers all that the browser keeps for this origin in these places: both web storages and
    // each object store of the database. Values with a `data` buffer are decoded as text, so that
    // a secret stored as plain bytes would be found too.
    const kept: string[] = [JSON.stringify({ ...localStorage }), JSON.stringify({ ...sessionStorage })];
    for (const name of db.objectStoreNames) {
      const request = db.transaction(name).objectStore(name).getAll();
      const values = await new Promise<unknown[]>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
      for (const value of values) {
        const { data } = (value ?? {}) as { data?: ArrayBuffer };
        kept.push(data ? new TextDecoder().decode(data) : String(value));
      }
    }
    return { setting: store.getString('theme'), secret: secrets.getItem('token.1'), kept: kept.join('\n') };
  });
  expect(found.setting).toBe('kept in the clear');
  expect(found.secret).toBe('hunter2 is the secret');
  // Shows that the search does reach stored values; without this, finding no secret would prove
  // nothing.
  expect(found.kept).toContain('kept in the clear');
  expect(found.kept).not.toContain('hunter2');
});
