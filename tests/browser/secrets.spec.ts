import { expect, type Page } from '@playwright/test';
import { FORMS, startAddress } from './forms';
import { ServerAccess } from './serverAccess';
import { signIn } from './signIn';
import { test } from './test';

test.use(FORMS.phone.context);

/** All that the device keeps without sealing it. */
const readValues = (page: Page): Promise<string> =>
  page.evaluate(async () => {
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
    const [database] = await indexedDB.databases();
    const db = await done(indexedDB.open(database?.name ?? ''));
    const values = await done(db.transaction('values').objectStore('values').getAll());
    db.close();
    return values.join('\n');
  });

test('after an evening nothing that the device keeps in the clear lets anybody in', async ({
  page,
  servers,
  aerial,
}) => {
  let token = '';
  page.on('request', (request) => {
    token ||= /Token="(\w+)"/.exec(request.headers().authorization ?? '')?.[1] ?? '';
  });
  const open = (path: string) => page.goto(startAddress('phone', path));
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click();
  const server = await ServerAccess.signIn(servers.Den, 'family');
  await signIn(page, 'phone');

  await open(`/item/${await server.findFilm('88 Steps to the Sea')}`);
  await press(/^(Play|Resume)/);
  await page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0);
  await open(`/item/${await server.find('MusicAlbum', 'Blue Kitchen')}`);
  await press(/^Play/);
  await press('Download');
  await page.getByRole('button', { name: /^Downloaded, 6/ }).waitFor();
  await open('/live-tv/provider?kind=xtream');
  await page.getByLabel('Server address').fill(aerial);
  await page.getByLabel('User name').fill('aerial');
  await page.getByLabel('Password').fill('aerial');
  await press('Add provider');
  await press(/^1 Northlight One\. Now/);
  await page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0);

  const values = await readValues(page);
  expect(values).toContain('Northlight One');
  expect(token).not.toBe('');
  expect(values).not.toContain(token);
  expect(values).not.toMatch(/\/aerial\/aerial\/|password=|"password":"/);
});
