import type { Page } from '@playwright/test';

/** For how long scripts run, in ms, while the page is left alone for so many seconds. */
export async function scriptMs(page: Page, seconds: number): Promise<number> {
  const client = await page.context().newCDPSession(page);
  await client.send('Performance.enable');
  const sinceStart = async () => {
    const { metrics } = await client.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0);
  };
  const before = await sinceStart();
  await page.waitForTimeout(seconds * 1000);
  return (await sinceStart()) - before;
}
