import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { remoteCommands } from '@/remote/controls';
import { useTold } from './told';

const playing = (Id: string, ...queue: string[]): SessionInfoDto => ({
  SupportsRemoteControl: true,
  NowPlayingItem: { Id },
  NowPlayingQueue: queue.map((it) => ({ Id: it })),
});

test('whoever goes on to the next episode finds the button where it was, until that one plays or nothing follows', () => {
  vi.useFakeTimers({ now: 1000 });
  const { result, rerender } = renderHook(({ session, at }) => useTold(session, at), {
    initialProps: { session: playing('a', 'a', 'b'), at: 1000 },
  });
  const shown = () => [result.current.player.NowPlayingItem?.Id, remoteCommands(result.current.player).skip];
  act(() => result.current.leave());
  const nothing = { SupportsRemoteControl: true };
  rerender({ session: nothing, at: 1400 });
  expect(shown()).toEqual(['a', true]);
  rerender({ session: playing('b', 'b'), at: 1800 });
  expect(shown()).toEqual(['b', true]);
  rerender({ session: nothing, at: 3000 });
  expect(shown()).toEqual([undefined, false]);
  vi.useRealTimers();
});
