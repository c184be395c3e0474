import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getApi, setNetworkErrorHandler } from '@/accounts/client';
import { noteProbe } from '@/accounts/gatekeeper';
import { keyOf } from '@/accounts/keys';
import { subscribeSocket } from './socket';

class FakeSocket {
  static opened: FakeSocket[] = [];
  onmessage = (_: { data: string }) => {};
  onclose = (_: { reason?: string }) => {};
  constructor(readonly address: string) {
    FakeSocket.opened.push(this);
  }
  close() {}
  send() {}
}

const url = 'https://den.example.org/media';
const addresses = () => FakeSocket.opened.map(({ address }) => address);
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('WebSocket', FakeSocket);
  FakeSocket.opened = [];
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("the socket brings its account's token, and never to a stranger's server", () => {
  noteProbe('den', { url, ok: false, reason: 'wrong-server' });
  const stop = subscribeSocket(getApi(url, keyOf('to&ken', 'den')), [], () => {});
  vi.advanceTimersByTime(10_000);
  expect(addresses()).toEqual([]);
  noteProbe('den', { url, ok: true, ms: 1 });
  vi.advanceTimersByTime(60_000);
  expect(addresses()).toEqual(['wss://den.example.org/media/socket?ApiKey=to%26ken']);
  stop();
});

test('a message that makes no sense is passed over', () => {
  const heard = vi.fn();
  const stop = subscribeSocket(getApi(url, keyOf('other')), ['Play'], heard);
  const [socket] = FakeSocket.opened;
  for (const data of ['{"Mess', 'null', '[]', '{"MessageType":5}', '{"MessageType":"Play"}'])
    socket?.onmessage({ data });
  expect(heard.mock.calls).toEqual([[{ MessageType: 'Play' }]]);
  stop();
});

test('a server that goes is missed at once, though nothing is asked of it', () => {
  const missed = vi.fn();
  setNetworkErrorHandler(missed);
  const stop = subscribeSocket(getApi(url, keyOf('third')), [], () => {});
  FakeSocket.opened[0]?.onclose({});
  expect(missed).toHaveBeenCalledOnce();
  stop();
  setNetworkErrorHandler(null);
});
