import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { playOnDemand } from '@/audio/onDemand';
import { audioSession } from '@/audio/session';
import { useDownloadsStore } from '@/downloads/store';
import { playerState } from '@/playback/store';
import { togetherState } from '@/together/store';
import type { SharedQueue } from '@/together/wire';
import { savedRecord } from '../../../tests/unit/downloads';
import { realTime } from '../time';
import type { Follower } from './follower';
import { GuestPlayer } from './guestPlayer';

const platform = await vi.hoisted(async () =>
  (await import('../../../tests/unit/madeUpPlayer')).madeUpMusic(),
);
vi.mock('@/platform/music', () => platform);

const deck = () => platform.players[0] as (typeof platform.players)[0];
const loads = (id: string) => vi.waitFor(() => expect(deck()?.song).toContain(id));
const queueOf = (...ids: string[]): SharedQueue => ({
  entries: ids.map((id) => ({ key: `key of ${id}`, item: { id, name: id, type: 'Audio' } })),
  index: 0,
  shuffle: false,
  repeat: 'off',
  longForm: false,
});
const anchor = { playing: false, rate: 1, hostTime: 0, position: 0 };
const attach = vi.fn();
const follower = {
  anchor,
  track: 'key of old',
  attach,
  position: () => 0,
  clock: { now: () => 0 },
  report() {},
  cannotPlay() {},
};
let player: GuestPlayer;

beforeEach(async () => {
  playOnDemand(async () => audioSession());
  const song = (Id: string) => ({ Id, Name: Id, Type: 'Audio' as const });
  const records = Object.fromEntries(['old', 'new'].map((id) => [id, savedRecord(song(id))]));
  useDownloadsStore.setState({ records });
  attach.mockClear();
  follower.track = 'key of old';
  player = new GuestPlayer(
    realTime,
    () => follower as unknown as Follower,
    () => null,
  );
  const queue = { ...queueOf('new', 'old'), index: 1 };
  player.show({ kind: 'audio', item: queue.entries[1]?.item ?? null, queue, by: null }, true);
  await loads('old');
});
afterEach(async () => {
  player.close(true);
  await audioSession().stop();
});

test('music that the host changes while a guest still loads it is that of the guest, too', async () => {
  player.queueChanged(queueOf('new'));
  await loads('new');
  deck().load();
  await vi.waitFor(() => expect(attach).toHaveBeenCalledOnce());

  // Nobody knows this one yet: to try it again at once would never end.
  player.strayed('key of a third', anchor);
  await new Promise((done) => setTimeout(done));
  expect(attach).toHaveBeenCalledOnce();
});

test('music that breaks while a guest loads it comes by itself, with the song that the others hear by then', async () => {
  // Also where the one before was broken.
  deck().load();
  deck().fail();
  await vi.waitFor(() => expect(playerState().status).toBe('error'));
  player.load();
  await vi.waitFor(() => expect(deck().loaded).toBe(false));
  vi.useFakeTimers();
  deck().fail();
  follower.track = 'key of new';
  await vi.advanceTimersByTimeAsync(2000);
  vi.useRealTimers();
  await loads('new');
  deck().load();
  await vi.waitFor(() => expect(player.plays).toBe(true));
});

test('who gave up on a song is with the others again once the next one plays', async () => {
  deck().fail();
  await vi.waitFor(() => expect(attach).toHaveBeenCalledOnce());
  player.strayed('key of new', anchor);
  await loads('new');
  await new Promise((done) => setTimeout(done));
  expect(attach).toHaveBeenCalledOnce();
  deck().load();
  await vi.waitFor(() => expect(attach).toHaveBeenCalledTimes(2));
});

test('who has no way to one song of an album hears the next one that he can have', async () => {
  const queue = queueOf('elsewhere', 'also elsewhere', 'new');
  follower.track = 'key of elsewhere';
  player.queueChanged(queue);
  await vi.waitFor(() => expect(togetherState().notice).not.toBeNull());
  const { notice } = togetherState();
  for (const id of ['also elsewhere', 'new']) {
    expect(togetherState().notice).toBe(notice);
    follower.track = `key of ${id}`;
    player.strayed(follower.track, anchor);
  }
  await loads('new');
  expect(togetherState().notice).toBeNull();
});
