import { expect, test, vi } from 'vitest';
import { playOnDemand } from '@/audio/onDemand';
import { audioSession } from '@/audio/session';
import { useDownloadsStore } from '@/downloads/store';
import type { SharedQueue } from '@/together/wire';
import { savedRecord } from '../../../tests/unit/downloads';
import { realTime } from '../time';
import type { Follower } from './follower';
import { GuestPlayer } from './guestPlayer';

const platform = await vi.hoisted(async () =>
  (await import('../../../tests/unit/madeUpPlayer')).madeUpMusic(),
);
vi.mock('@/platform/music', () => platform);

test('music that the host changes while a guest still loads it is that of the guest, too', async () => {
  playOnDemand(async () => audioSession());
  const song = (Id: string) => ({ Id, Name: Id, Type: 'Audio' as const });
  const records = Object.fromEntries(['old', 'new'].map((id) => [id, savedRecord(song(id))]));
  useDownloadsStore.setState({ records });
  const queueOf = (id: string): SharedQueue => ({
    entries: [{ key: `key of ${id}`, item: { id, name: id, type: 'Audio' } }],
    index: 0,
    shuffle: false,
    repeat: 'off',
    longForm: false,
  });
  const anchor = { playing: false, rate: 1, hostTime: 0, position: 0 };
  const attach = vi.fn();
  const follower = { anchor, attach, position: () => 0, clock: { now: () => 0 }, report() {} };
  const player = new GuestPlayer(
    realTime,
    () => follower as unknown as Follower,
    () => null,
  );
  const queue = queueOf('old');
  player.show({ kind: 'audio', item: queue.entries[0]?.item ?? null, queue, by: null }, true);
  await vi.waitFor(() => expect(platform.players[0]?.song).toContain('old'));
  player.queueChanged(queueOf('new'));
  await vi.waitFor(() => expect(platform.players[0]?.song).toContain('new'));
  platform.players[0]?.load();
  await vi.waitFor(() => expect(attach).toHaveBeenCalledOnce());

  // Nobody knows this one yet: to try it again at once would never end.
  player.strayed('key of a third', anchor);
  await new Promise((done) => setTimeout(done));
  expect(attach).toHaveBeenCalledOnce();
  player.close(true);
});
