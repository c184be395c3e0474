import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getApi } from '@/accounts/client';
import { keyOf } from '@/accounts/keys';
import { subscribeSocket } from '@/api/socket';
import type { SyncPlayQueueTarget } from '@/together/serverGroups';
import { realTime } from '../time';
import { Standing } from './standing';

/** What the server says comes in when a test hands it over. */
class SlowLine {
  static last: SlowLine;
  static OPEN = 1;
  readyState = SlowLine.OPEN;
  onmessage = (_: { data: string }) => {};
  send = vi.fn();
  constructor() {
    SlowLine.last = this;
  }
  close() {}
  say(MessageType: string) {
    this.onmessage({ data: JSON.stringify({ MessageType }) });
  }
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('WebSocket', SlowLine);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([
  ['steps in when whoever picked the music is silent', [], 1],
  ['leaves it to him though his step comes in late', ['SyncPlayGroupUpdate'], 0],
])('behind the end of a song a member %s', (_, said, times) => {
  const api = getApi('http://localhost', keyOf('key'));
  const standing = new Standing({ api, userId: 'ben', serverId: 'den' }, 'group', realTime);
  const song = (itemId: string) => ({ itemId }) as SyncPlayQueueTarget;
  standing.target = song('first');
  const stop = subscribeSocket(api, ['SyncPlayGroupUpdate'], () => {
    standing.target = song('second');
  });
  const bring = vi.fn();
  standing.bringNext(bring);
  vi.advanceTimersByTime(10_000);
  expect(bring).not.toHaveBeenCalled();
  for (const message of [...said, 'KeepAlive']) SlowLine.last.say(message);
  expect(bring).toHaveBeenCalledTimes(times);
  stop();
});
