import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { playOnDemand } from '@/audio/onDemand';
import { audioSession } from '@/audio/session';
import { audioState } from '@/audio/store';
import { useDownloadsStore } from '@/downloads/store';
import { initialPlayerState, playerState, setPlayerState } from '@/playback/store';
import { savedRecord } from '../../../tests/unit/downloads';
import { realTime } from '../time';
import { HostMedia } from './hostMedia';
import { HostRoom } from './hostRoom';
import type { HostShares } from './hostShares';

const platform = await vi.hoisted(async () =>
  (await import('../../../tests/unit/madeUpPlayer')).madeUpMusic(),
);
vi.mock('@/platform/music', () => platform);

const songs = ['first', 'last'].map((Id) => ({ Id, Name: Id, Type: 'Audio' as const }));
const deck = () => platform.players[0] as (typeof platform.players)[0];
const plays = (id: string) =>
  vi.waitFor(() => {
    deck().load();
    expect([deck().song, deck().wantsPlay, room.timeline.wantsPlay]).toEqual([
      expect.stringContaining(id),
      true,
      true,
    ]);
  });
let media: HostMedia;
let room: HostRoom;
const adopted = vi.fn();

beforeEach(async () => {
  const records = Object.fromEntries(songs.map((song) => [song.Id, savedRecord(song)]));
  useDownloadsStore.setState({ records });
  playOnDemand(async () => audioSession());
  await audioSession().play({ item: songs[1] ?? {}, list: songs, index: 1 });
  const shares = { mediaPath: () => null, artPath: () => null } as unknown as HostShares;
  media = new HostMedia(shares, '', realTime, {
    outside: (step) => room.apply(step),
    adopted,
    suspended() {},
    wantsPlay: () => room.timeline.wantsPlay,
  });
  room = new HostRoom(
    { sessionId: '', key: '', epoch: 0, hostId: '', onlyHostControls: false, media: await media.adopt() },
    realTime,
    { send() {}, pong() {}, changed() {}, pick() {}, drop() {}, speakerLeft() {} },
  );
});
afterEach(async () => {
  room.dispose();
  media.close();
  await audioSession().stop();
});

test('behind the last song a room is paused: it can be played again, or another one picked', async () => {
  const end = async () => {
    deck().finish();
    await vi.waitFor(() => expect(room.timeline.wantsPlay).toBe(false));
  };
  await plays('last');
  await end();
  room.apply({ action: 'play' });
  await plays('last');
  await end();
  const [first, last] = audioState().queue.entries;
  expect(room.timeline.player.track?.()).toBe(last?.key);
  room.apply({ action: 'jump', key: first?.key ?? '' });
  await plays('first');
});

test('nobody jumps past the end of a song, nor in one that loads while nobody knows how long it is', async () => {
  await plays('last');
  // As a guest picks it: without its length.
  void audioSession().play({ item: songs[0] ?? {} });
  await vi.waitFor(() => expect(deck().song).toContain('first'));
  room.apply({ action: 'seek', position: 190 });
  await plays('first');
  expect(deck().time).toBe(0);
  room.apply({ action: 'seek', position: 5000 });
  expect(deck().time).toBe(0);
  room.apply({ action: 'seek', position: 190 });
  expect(deck().time).toBe(190);
});

test('music that comes back paused once a film is closed is for the room only when it is played', async () => {
  media.watch();
  const { now } = playerState();
  setPlayerState(initialPlayerState);
  setPlayerState({ owner: 'audio', now, status: 'ready' });
  await new Promise((done) => setTimeout(done, 50));
  expect(adopted).not.toHaveBeenCalled();
  setPlayerState({ playing: true });
  await vi.waitFor(() => expect(adopted).toHaveBeenCalledOnce());
});
