import { afterEach, expect, test, vi } from 'vitest';
import { controlGate } from '@/playback/groupGates';
import { playerState, setPlayerState } from '@/playback/store';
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
  standing.streams.shared = ({ Id }) => `http://peer/${Id}`;
  const load = vi.fn(async () => {});
  const starter = new Starter(standing, { load } as never, {} as never, {} as never);
  if (at.together) controlGate.set(() => true);
  setAudioState({ queue: playNow([{ Id: 'a' }, { Id: 'b' }], 0), longForm: !!at.longForm });
  setPlayerState({ playing: true });
  await starter.broke('Source error');
  expect(currentEntry(audioState().queue)?.item.Id).toBe(at.next);
  expect([playerState().status, load.mock.calls.length]).toEqual([at.status, at.next === 'b' ? 1 : 0]);
});
