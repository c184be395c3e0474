import type { UserPolicy } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startServer } from '../../tests/unit/server';
import { queryClient, queryKeys } from './cache';
import { accountRights, fetchMe } from './rights';

let den: Awaited<ReturnType<typeof startServer>>;
beforeAll(async () => {
  den = await startServer({ name: 'Den' });
});
afterAll(() => den.close());

test('what was loaded goes when the account may see something else, and only then', async () => {
  const admin = await den.account('admin');
  const child = await den.account('family');
  const keptFor = async (change: Partial<UserPolicy>) => {
    queryClient.setQueryData(queryKeys.recommendations(child), ['a film']);
    const { Policy } = await child.api.get<{ Policy: UserPolicy }>('/Users/Me');
    await admin.api.post(`/Users/${child.userId}/Policy`, { ...Policy, ...change });
    await fetchMe(child.api, child);
    return queryClient.getQueryData(queryKeys.recommendations(child)) !== undefined;
  };
  expect(await keptFor({})).toBe(true);
  expect(await keptFor({ EnableContentDownloading: false })).toBe(true);
  // A network's sign-in page takes no rights away.
  await den.fail({ path: '/Users/Me', html: true, times: 1 });
  await expect(fetchMe(child.api, child)).rejects.toThrow();
  expect(await keptFor({})).toBe(true);
  expect(await keptFor({ MaxParentalRating: 10 })).toBe(false);
  expect(await keptFor({ EnabledFolders: [] })).toBe(false);
});

test('what an account was refused is asked anew, and what it may do is not', async () => {
  const admin = await den.account('admin');
  const child = await den.account('family');
  const { Policy } = await child.api.get<{ Policy: UserPolicy }>('/Users/Me');
  const allow = (EnableContentDownloading: boolean) =>
    admin.api.post(`/Users/${child.userId}/Policy`, { ...Policy, EnableContentDownloading });
  const mayDownload = async () => {
    // As if some minutes had gone by.
    const me = queryClient.getQueryData(queryKeys.me(child));
    queryClient.setQueryData(queryKeys.me(child), me, { updatedAt: Date.now() - 120_000 });
    return (await accountRights(child.api, child)).download;
  };
  await allow(false);
  await fetchMe(child.api, child);
  expect(await mayDownload()).toBe(false);
  await allow(true);
  expect(await mayDownload()).toBe(true);
  await den.forget();
  expect(await mayDownload()).toBe(true);
  expect(await den.requests(/Users.Me/)).toHaveLength(0);
});
