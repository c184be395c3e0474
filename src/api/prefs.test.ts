import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type Account, startServer } from '../../tests/unit/server';
import { getCustomPrefs, setCustomPrefs } from './prefs';

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });
/** The machine may be busy. */
const soon = <T>(check: () => T | Promise<T>) => vi.waitFor(check);

let den: Awaited<ReturnType<typeof startServer>>;
let mara: Account;
beforeAll(async () => {
  den = await startServer();
  mara = await den.account('family');
});
afterAll(() => den.close());

const read = () => getCustomPrefs(mara.api, mara.userId, 'notes', 'app');
const write = (key: string, text: string) =>
  setCustomPrefs(mara.api, mara.userId, 'notes', 'app', (prefs) => ({ ...prefs, [key]: text }));
const posts = async () => (await den.requests(/notes/)).filter(({ method }) => method === 'POST').length;

test('a write that the server broke off is done again, and the texts it had taken away are back', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await write('kept', 'old');
  await den.fail({ path: 'notes', method: 'POST', status: 500, times: 1 });
  const writing = write('mine', 'new');
  await soon(async () => expect(await posts()).toBe(2));
  await mara.api.post(
    '/DisplayPreferences/notes',
    { CustomPrefs: { theirs: 'newer' } },
    { userId: mara.userId, client: 'app' },
  );
  await vi.advanceTimersByTimeAsync(2000);
  await writing;
  expect(await read()).toMatchObject({ kept: 'old', mine: 'new', theirs: 'newer' });
});

test('a refusal is final, and what stays the same isn’t written', async () => {
  await den.fail({ path: 'notes', method: 'POST', status: 403, times: 1 });
  await expect(write('mine', 'other')).rejects.toMatchObject({ response: { status: 403 } });
  const before = await posts();
  await setCustomPrefs(mara.api, mara.userId, 'notes', 'app', (prefs) => prefs);
  expect(await posts()).toBe(before);
});

test.each([{}, null, [], { Items: [] }])(
  "%j in the place of the record loses none of the server's texts",
  async (json) => {
    await write('kept', 'old');
    await den.fail({ path: 'notes', method: 'GET', json, times: 2 });
    await expect(read()).rejects.toMatchObject({ code: 'ERR_UNREADABLE' });
    await expect(write('mine', 'new')).rejects.toMatchObject({ code: 'ERR_UNREADABLE' });
    expect(await read()).toMatchObject({ kept: 'old' });
  },
);
