import { renderHook } from '@testing-library/react';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { ApiAccess } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { fetchItems } from '@/api/lists';
import { useToastStore } from '@/ui/toast';
import { type Account, startServer } from '../../tests/unit/server';
import { useIsFavourite } from './favourites';
import { like } from './like';

let server: Awaited<ReturnType<typeof startServer>>;
let me: Account;
let account: ApiAccess;
let songId = '';
beforeAll(async () => {
  server = await startServer();
  me = await server.account('admin');
  account = {
    api: me.api,
    session: me,
    userId: me.userId,
    scope: me,
    server: { baseUrl: me.serverUrl, ...me },
  };
  const [song] = await fetchItems(me.api, '/Items', {
    userId: me.userId,
    recursive: true,
    includeItemTypes: ['Audio'],
    isFavorite: false,
  });
  songId = song?.Id ?? '';
});
afterEach(() => server.heal());
afterAll(() => server.close());

const saved = async () => (await getItem(me.api, me.userId, songId)).UserData?.IsFavorite;
const shown = () => renderHook(() => useIsFavourite(me.userId, { Id: songId })).result.current;
const asked = async () => (await server.requests(/UserFavoriteItems/)).map(({ method }) => method);

test('of quick presses the server hears what is left of them', async () => {
  await server.fail({ path: 'UserFavoriteItems', delayMs: 100, times: 1 });
  const first = like(account, songId, true);
  void like(account, songId, false);
  void like(account, songId, true);
  expect(shown()).toBe(true);
  await first;
  expect(await saved()).toBe(true);
  expect(await asked()).toEqual(['POST']);
});

test('what the server refuses is taken back, unless it was taken back already', async () => {
  await server.fail({ path: 'UserFavoriteItems', status: 500, times: 1 });
  await like(account, songId, false);
  expect(shown()).toBe(true);
  expect(useToastStore.getState().current?.text).toBe('Server error');

  useToastStore.getState().hide();
  await server.fail({ path: 'UserFavoriteItems', status: 500, delayMs: 100, times: 1 });
  const first = like(account, songId, false);
  void like(account, songId, true);
  await first;
  expect(shown()).toBe(true);
  expect(useToastStore.getState().current).toBe(null);
  expect(await saved()).toBe(true);
});

test('what is taken back is undone on the server, too, when only its answer was lost', async () => {
  await server.fail({ path: 'UserFavoriteItems', bytes: 1, drop: true, delayMs: 50, times: 1 });
  const first = like(account, songId, false);
  void like(account, songId, true);
  await first;
  expect([shown(), await saved()]).toEqual([true, true]);
});
