import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { getApi } from '@/accounts/client';
import { keyOf } from '@/accounts/keys';
import { deviceSocket } from '../../tests/unit/device';
import { type Account, startServer } from '../../tests/unit/server';
import {
  getControllableSessions,
  postCapabilities,
  remotePlaystate,
  remoteSetVolume,
  subscribeRemoteCommands,
} from './remote';
import { logout } from './server';
import { onSocketOpen } from './socket';

let server: Awaited<ReturnType<typeof startServer>>;
let user: Account;
beforeAll(async () => {
  vi.stubGlobal('WebSocket', deviceSocket);
  server = await startServer();
  user = await server.account('family');
});
afterAll(async () => {
  vi.unstubAllGlobals();
  await server.close();
});

const sockets = async () => (await server.requests(/socket/)).length;

test('commands arrive as long as somebody listens, over one connection', async () => {
  expect(onSocketOpen(user.api, () => {})).toBeTypeOf('function');
  const handler = vi.fn();
  const other = vi.fn();
  const stop = subscribeRemoteCommands(user.api, handler);
  const stopOther = subscribeRemoteCommands(user.api, other);
  const opened = vi.fn();
  onSocketOpen(user.api, opened);
  await vi.waitFor(() => expect(opened).toHaveBeenCalledTimes(1));
  await postCapabilities(user.api, { PlayableMediaTypes: ['Audio'], SupportsMediaControl: true });
  const [session] = await getControllableSessions(user.api, user.userId);
  const id = session?.Id ?? '';

  await remoteSetVolume(user.api, id, 37.6);
  await vi.waitFor(() => expect(handler).toHaveBeenCalledTimes(1));
  expect(handler.mock.calls[0]?.[0]).toMatchObject({
    MessageType: 'GeneralCommand',
    Data: { Name: 'SetVolume', Arguments: { Volume: '38' } },
  });
  stopOther();
  await remotePlaystate(user.api, id, 'Seek', 5);
  await vi.waitFor(() => expect(handler).toHaveBeenCalledTimes(2));
  expect(handler.mock.calls[1]?.[0]).toMatchObject({ Data: { Command: 'Seek', SeekPositionTicks: 5 } });
  expect(other).toHaveBeenCalledTimes(1);
  expect(await sockets()).toBe(1);

  stop();
  await vi.waitFor(async () => expect(await getControllableSessions(user.api, user.userId)).toEqual([]));
});

test('a lost connection comes back, but a refused token asks once', async () => {
  const other = await server.account('admin');
  const opened = vi.fn();
  const stops = [
    subscribeRemoteCommands(user.api, () => {}),
    subscribeRemoteCommands(getApi(server.url, keyOf('revoked')), () => {}),
    onSocketOpen(user.api, opened),
  ];
  await vi.waitFor(() => expect(opened).toHaveBeenCalledTimes(1));
  await server.forget();
  await logout(other.api); // the server ends every connection of the device
  await vi.waitFor(() => expect(opened).toHaveBeenCalledTimes(2), 3000);
  expect((await server.requests(/socket/)).map(({ token }) => token)).toEqual([user.token]);
  for (const stop of stops) stop();
});
