import { afterEach, expect, test, vi } from 'vitest';
import { controlGate } from '@/playback/groupGates';
import { playerState, setPlayerState } from '@/playback/store';
import type { DeckTrack } from './deck';
import { currentEntry, playNow } from './queue';
import { Standing } from './standing';
import { Starter } from './starter';
import { audioState, setAudioState } from './store';

const platform = await vi.hoisted(async () => (await import('../../tests/unit/madeUpPlayer')).madeUpMusic());
vi.mock('@/platform/music', () => platform);
afterEach(() => controlGate.set(null));

test.each([
  { of: 'an album', next: 'b', status: 'loading' },
  { of: 'a book', longForm: true, next: 'a', status: 'error' },
  { of: 'a group', together: true, next: 'a', status: 'error' },
])('where a file of $of is broken, "$next" is the one to play', async (at) => {
  const standing = new Standing();
  standing.shared = { addressOf: ({ Id }) => `http://peer/${Id}`, reports: false };
  const load = vi.fn(async () => {});
  const starter = new Starter(standing, { load } as never, {} as never, {} as never);
  if (at.together) controlGate.set(() => true);
  setAudioState({ queue: playNow([{ Id: 'a' }, { Id: 'b' }], 0), longForm: !!at.longForm });
  setPlayerState({ playing: true });
  await starter.broke('Source error');
  expect(currentEntry(audioState().queue)?.item.Id).toBe(at.next);
  expect([playerState().status, load.mock.calls.length]).toEqual([at.status, at.next === 'b' ? 1 : 0]);
});

test('a broken file of a book is not asked for again once the next one plays', async () => {
  const standing = new Standing();
  const load = vi.fn(async () => {});
  const starter = new Starter(standing, { load } as never, {} as never, {} as never);
  const queue = playNow([{ Id: 'a' }, { Id: 'b' }], 0);
  const [a, b] = queue.entries.map(({ key }) => ({ key, uri: key }));
  setAudioState({ queue, longForm: true });
  setPlayerState({ playing: true });
  standing.engine.load(a as DeckTrack, b as DeckTrack, 0, true);
  vi.useFakeTimers();
  await starter.broke('Source error');
  starter.next(true);
  expect(standing.engine.currentKey).toBe(b?.key);
  vi.runAllTimers();
  vi.useRealTimers();
  expect(load).not.toHaveBeenCalled();
});
