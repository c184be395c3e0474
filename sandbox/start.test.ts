import { once } from 'node:events';
import { connect } from 'node:net';
import { expect, test } from 'vitest';
import { startSandbox } from './start';

test('a socket that is turned away and breaks off does no harm', async () => {
  const den = await startSandbox();
  const socket = connect(Number(new URL(den.url).port), '127.0.0.1');
  await once(socket, 'connect');
  socket.write(
    'GET /socket?ApiKey=none HTTP/1.1\r\nHost: den\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n',
  );
  await once(socket, 'data');
  socket.resetAndDestroy();
  expect((await fetch(`${den.url}/System/Info/Public`)).ok).toBe(true);
  await den.close();
});
