import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { timeNow } from '@/accounts/clock';
import { useSessionStore } from '@/accounts/session';
import { getItem, getLibraryPage } from '@/api/browse';
import { queryClient, queryKeys } from '@/api/cache';
import { addToOutbox } from '@/api/cachedUserData';
import { fetchItems } from '@/api/lists';
import { reportPlaybackProgress, reportPlaybackStart, updatePlayState } from '@/api/playback';
import { flushOutbox, flushWholeOutbox } from '@/api/sendOutbox';
import { setPlayed } from '@/api/userData';
import { answersLate, forgetOtherConnections } from '@/net/connection';
import { checkServer, isOffline } from '@/net/reachability';
import type { Fault } from '../../sandbox/workbench';
import { type Account, startServer } from '../../tests/unit/server';
import { keepMark, keepPlace, outboxPosition, outboxStore } from './outbox';

type Server = Awaited<ReturnType<typeof startServer>>;
let den: Server;
let barn: Server;
let family: Account;
let farmer: Account;

beforeAll(async () => {
  den = await startServer();
  barn = await startServer({ name: 'Barn' });
  farmer = await barn.account('admin');
  family = await den.account('family');
  for (const { api, ...session } of [farmer, family]) useSessionStore.getState().signIn(session);
});
beforeEach(async () => {
  outboxStore.write([]);
  await Promise.all([den.forget(), barn.forget()]);
});
afterEach(() => Promise.all([den.heal(), barn.heal()]));
afterAll(() => Promise.all([den.close(), barn.close()]));

async function films({ api, userId }: Account) {
  const query = {
    parentId: '',
    includeItemTypes: ['Movie' as const],
    sortBy: 'SortName' as const,
    sortOrder: 'Ascending' as const,
    played: 'unplayed',
    favorites: false,
    genres: [],
    years: [],
  };
  const { items } = await getLibraryPage(api, userId, query, 0, 10);
  return items.map(({ Id = '', RunTimeTicks }) => ({ itemId: Id, runTimeTicks: RunTimeTicks ?? 0 }));
}
type Film = Awaited<ReturnType<typeof films>>[number];

const watch = ({ serverId, userId }: Account, film: Film | undefined, share: number, at: number) => {
  if (!film) throw new Error('no film');
  addToOutbox({ serverId, userId, ...film, positionTicks: film.runTimeTicks * share, at });
};
const stateOf = async ({ api, userId }: Account, film: Film | undefined) =>
  (await getItem(api, userId, film?.itemId ?? '')).UserData;
const written = async (server: Server) =>
  (await server.requests(/UserData$/))
    .filter(({ status }) => status === 200)
    .map(({ path }) => path.split('/')[2]);

test('what was watched offline reaches each server once, in order', async () => {
  const [first, second, third] = await films(family);
  const [distant] = await films(farmer);
  await Promise.all([den.fail({ path: '.', drop: true }), barn.fail({ path: '.', drop: true })]);
  await checkServer();
  expect(isOffline()).toBe(true);

  const now = Date.now();
  watch(family, second, 0.2, now - 4000);
  watch(family, first, 1, now - 3000);
  watch(farmer, distant, 0.3, now - 3000);
  watch(family, second, 0.5, now - 2000);
  watch(family, third, 0.01, now - 1000);
  expect(await flushOutbox()).toBe(0);
  expect(outboxStore.read()).toHaveLength(4);
  expect(outboxPosition(family.serverId, family.userId, second?.itemId ?? '')).toBe(
    Math.round((second?.runTimeTicks ?? 0) / 2),
  );

  await Promise.all([den.heal(), barn.heal()]);
  await checkServer();
  const resume = queryKeys.resume({ serverId: family.serverId, userId: family.userId }, 'Video');
  queryClient.setQueryData(resume, []);
  const flush = flushOutbox();
  expect(flushOutbox()).toBe(flush);
  expect(await flush).toBe(3);
  expect(await flushOutbox()).toBe(0);

  expect(await written(den)).toEqual([first?.itemId, second?.itemId]);
  expect(await written(barn)).toEqual([distant?.itemId]);
  expect(outboxStore.read()).toEqual([]);
  expect(await stateOf(family, first)).toMatchObject({ Played: true, PlaybackPositionTicks: 0 });
  expect((await stateOf(family, second))?.PlayedPercentage).toBeCloseTo(50);
  expect((await stateOf(farmer, distant))?.PlayedPercentage).toBeCloseTo(30);
  expect(queryClient.getQueryState(resume)?.isInvalidated).toBe(true);
});

test('what was watched at another, slow server arrives there with the next round', async () => {
  const [film] = await films(farmer);
  await barn.fail({ path: 'Info/Public', delayMs: 1700 });
  forgetOtherConnections(family.serverId);
  watch(farmer, film, 0.6, Date.now());
  expect(await flushOutbox()).toBe(0);
  await answersLate(farmer.serverId);
  expect(await flushOutbox()).toBe(1);
  expect(await written(barn)).toEqual([film?.itemId]);
});

test('what was watched elsewhere since is not undone', async () => {
  const [film] = await films(family);
  const now = Date.now();
  watch(family, film, 0.5, now - 60_000);
  await updatePlayState(family.api, family.userId, film?.itemId ?? '', {
    positionTicks: 0,
    played: true,
    at: now,
  });
  await flushOutbox();
  expect(await stateOf(family, film)).toMatchObject({ Played: true });
  expect(outboxStore.read()).toEqual([]);
});

/** What may stand between the app and its server for a while. */
test.each<[string, Fault]>([
  ['a gateway that knows no path', { path: '.', status: 404 }],
  ['a hotel that wants a name first', { path: '.', html: true }],
  ['a server with a problem', { path: 'UserData', status: 500 }],
])('no place is lost to %s, and it is sent once the server is back', async (_, fault) => {
  const [film] = await films(family);
  watch(family, film, 0.4, Date.now());
  await den.fail(fault);
  await flushOutbox();
  expect(outboxStore.read()).toMatchObject([{ itemId: film?.itemId }]);
  await den.heal();
  expect(await flushWholeOutbox()).toBe(1);
  expect((await stateOf(family, film))?.PlayedPercentage).toBeCloseTo(40);
});

test('what the server itself calls gone is given up', async () => {
  watch(family, { itemId: 'f'.repeat(32), runTimeTicks: 100 }, 0.5, Date.now());
  expect(await flushOutbox()).toBe(0);
  expect(outboxStore.read()).toEqual([]);
});

test('the newest place counts: the one that still waits here, or a later one of another device', async () => {
  const [film] = await films(family);
  const scope = { serverId: family.serverId, userId: family.userId };
  const id = film?.itemId ?? '';
  queryClient.setQueryData(queryKeys.item(scope, id), await getItem(family.api, family.userId, id));
  const shown = () =>
    queryClient.getQueryData<BaseItemDto>(queryKeys.item(scope, id))?.UserData?.PlayedPercentage;
  const now = Date.now();
  watch(family, film, 0.6, now);
  expect(shown()).toBeCloseTo(60);
  expect((await stateOf(family, film))?.PlayedPercentage).toBeCloseTo(60);
  await updatePlayState(family.api, family.userId, id, {
    positionTicks: (film?.runTimeTicks ?? 0) * 0.7,
    played: false,
    at: now + 1,
  });
  expect((await stateOf(family, film))?.PlayedPercentage).toBeCloseTo(70);
});

test('a film that was marked since keeps its mark', async () => {
  const [film] = await films(family);
  watch(family, film, 0.5, Date.now());
  await setPlayed(family.api, family.userId, film?.itemId ?? '', false);
  expect(await flushOutbox()).toBe(0);
  expect((await stateOf(family, film))?.PlaybackPositionTicks).toBe(0);
});

/** Once all that was on its way has arrived. */
function flushLater() {
  outboxStore.write(outboxStore.read().map((entry) => ({ ...entry, nextTryAt: Date.now() })));
  return flushOutbox();
}

test('a report that still travels when the app is closed and opened again does not undo the place', async () => {
  const [film = { itemId: '', runTimeTicks: 0 }] = await films(family);
  const { api, serverId, userId } = family;
  const ItemId = film.itemId;
  await den.fail({ path: 'Progress$', delayMs: 300, times: 1 });
  const late = reportPlaybackProgress(api, { ItemId, PositionTicks: film.runTimeTicks * 0.2 });
  keepPlace({ serverId, userId, ...film, positionTicks: film.runTimeTicks * 0.5, at: Date.now() });
  expect(await flushWholeOutbox()).toBe(0);
  await late;
  expect(await flushLater()).toBe(1);
  expect((await stateOf(family, film))?.PlayedPercentage).toBeCloseTo(50);
});

test.each([true, false])(
  'a mark that the app was closed over is set at its next start: %s',
  async (played) => {
    const [film = { itemId: '' }] = await films(family);
    await setPlayed(family.api, family.userId, film.itemId, !played);
    const { serverId, userId } = family;
    keepMark({ serverId, userId }, { Id: film.itemId }, played);
    expect(await flushLater()).toBe(1);
    expect((await family.api.get<BaseItemDto>(`/Items/${film.itemId}`)).UserData?.Played).toBe(played);
  },
);

test('on a device whose clock is behind, what was watched before a restart gives way to what comes after', async () => {
  const [film = { itemId: '', runTimeTicks: 0 }] = await films(family);
  const place = () => outboxPosition(family.serverId, family.userId, film.itemId);
  watch(family, film, 0.3, Date.now() + 3_600_000);
  expect(place()).toBe(film.runTimeTicks * 0.3);
  watch(family, film, 0.5, timeNow(family.serverId));
  expect(place()).toBe(film.runTimeTicks * 0.5);
});

test('a collection that is marked as played keeps no place of its films', async () => {
  const { api, userId } = family;
  const sets = { userId, includeItemTypes: ['BoxSet'], recursive: true, limit: 1 };
  const [{ Id = '' } = {}] = await fetchItems(api, '/Items', sets);
  const [{ Id: itemId = '', RunTimeTicks } = {}] = await fetchItems(api, '/Items', { userId, parentId: Id });
  const film = { itemId, runTimeTicks: RunTimeTicks ?? 0 };
  await reportPlaybackStart(api, { ItemId: itemId });
  watch(family, film, 0.5, timeNow(family.serverId));
  await setPlayed(api, userId, Id, true, 'BoxSet');
  expect(await flushOutbox()).toBe(0);
  expect(await stateOf(family, film)).toMatchObject({ Played: true, PlaybackPositionTicks: 0 });
});

test('outside the hours of an account its progress waits', async () => {
  const [film] = await films(family);
  watch(family, film, 0.5, Date.now());
  await den.fail({ path: '^/(Items|UserItems|Users)/', status: 403 });
  await flushOutbox();
  expect(outboxStore.read()).toMatchObject([{ itemId: film?.itemId, attempts: 1 }]);
});

test('a single refusal costs no place', async () => {
  const [film] = await films(family);
  watch(family, film, 0.5, Date.now());
  await den.fail({ path: 'UserData$', status: 403, times: 1 });
  expect(await flushOutbox()).toBe(1);
  expect((await stateOf(family, film))?.PlayedPercentage).toBeCloseTo(50);
});

test('an account that may not write progress can still mark a film as played', async () => {
  const [film, other] = await films(family);
  const before = await stateOf(family, other);
  watch(family, film, 1, Date.now());
  watch(family, other, 0.5, Date.now());
  await den.fail({ path: 'UserData$', status: 403 });
  expect(await flushOutbox()).toBe(1);
  expect(await stateOf(family, film)).toMatchObject({ Played: true });
  expect(await stateOf(family, other)).toEqual(before);
  expect(outboxStore.read()).toEqual([]);
});
