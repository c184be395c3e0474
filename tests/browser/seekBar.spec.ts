import { expect } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { signIn } from './signIn';
import { test } from './test';

test.use(FORMS.phone.context);

test('the seek bar shows the film under the finger, and seeks once it lifts', async ({ page }) => {
  await signIn(page, 'phone');
  await page.goto(startAddress('phone', '/dev/gallery?group=Player'));
  const bar = page.getByRole('slider', { name: 'Playback position' }).first();
  const picture = bar.locator('..').locator('img[src*="Trickplay"]');
  const place = () => bar.getAttribute('aria-valuetext');
  await bar.scrollIntoViewIfNeeded();
  const { x = 0, y = 0, width = 0, height = 0 } = (await bar.boundingBox()) ?? {};
  const before = await place();

  await page.mouse.move(x + width * 0.4, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width * 0.75, y + height / 2, { steps: 6 });
  await expect(picture).toBeVisible();
  expect(await place()).toBe(before);
  await page.mouse.up();
  await expect(picture).toHaveCount(0);
  expect(await place()).not.toBe(before);
});
