// @vitest-environment node
import { createServer } from 'node:http';
import { expect, test, vi } from 'vitest';
import WebSocket from 'ws';
import { fillRandom } from '@/platform/random.web';
import { MeadowDevice } from '@/platform/web/meadowDevice';
import { type TogetherEvents, togetherNative } from '@/together/native';
import { startSandbox } from '../start';

const film = new Uint8Array(1_500_000).map((_, place) => place % 251);

test('two devices find each other, exchange messages and a file, by Wi-Fi and by Bluetooth', async () => {
  vi.stubGlobal('WebSocket', WebSocket);
  const meadow = await startSandbox({ name: 'Meadow' });
  const disk = createServer((request, answer) => {
    const [from = 0, to = 0] = request.headers.range?.match(/\d+/g)?.map(Number) ?? [];
    const piece = film.subarray(from, to + 1);
    answer.writeHead(206, { 'Content-Range': `bytes ${from}-${from + piece.length - 1}/${film.length}` });
    answer.end(piece);
  }).listen(0, '127.0.0.1');
  await new Promise((ready) => disk.once('listening', ready));
  const uri = `http://127.0.0.1:${(disk.address() as { port: number }).port}/film`;

  const device = () => {
    const native = togetherNative(new MeadowDevice(meadow.url), {
      interfaces: () => [],
      fillRandom,
      mayUse: async () => true,
      isAllowed: async () => true,
      openSettings() {},
    });
    const next = <Name extends keyof TogetherEvents>(name: Name) =>
      new Promise<TogetherEvents[Name]>((resolve) => {
        const stop = native.on(name, (event) => {
          stop();
          resolve(event);
        });
      });
    return { ...native, next };
  };
  const [host, guest] = [device(), device()];

  const { service } = host.startServer('Ana', { n: 'Big Film' });
  host.shareFile('/secret/1.mp4', uri, 'video/mp4');
  guest.startBrowsing();
  expect(await guest.next('onServiceFound')).toEqual({ serviceId: service, txt: { n: 'Big Film' } });

  const comes = host.next('onSocketOpen');
  const isOpen = guest.next('onSocketOpen');
  const link = guest.connect(service);
  await isOpen;
  const { socketId, inbound } = await comes;
  expect(inbound).toBe(true);
  const asked = host.next('onFrame');
  const before = host.monotonicNow();
  guest.send([link], '{"hello":"ä"}');
  const { text, receivedAt } = await asked;
  expect(text).toBe('{"hello":"ä"}');
  expect(receivedAt - before).toBeLessThan(1000);
  const answered = guest.next('onFrame');
  host.sendPong(socketId, 7, 1, 2);
  expect(JSON.parse((await answered).text)).toMatchObject({ v: 1, t: 'pong', id: 7, t0: 1, t1: 2 });

  const base = guest.mediaBase({ serviceId: service });
  const whole = await fetch(`${base}/secret/1.mp4`);
  expect(Buffer.from(await whole.arrayBuffer()).equals(film)).toBe(true);
  const part = await fetch(`${base}/secret/1.mp4`, { headers: { Range: 'bytes=700000-700009' } });
  expect(part.headers.get('Content-Range')).toBe('bytes 700000-700009/1500000');
  expect(new Uint8Array(await part.arrayBuffer())).toEqual(film.slice(700_000, 700_010));
  expect((await fetch(`${base}/secret/2.mp4`)).status).toBe(404);

  // Without a common network only Bluetooth is left.
  const lost = guest.next('onSocketClosed');
  const gone = guest.next('onServiceLost');
  const move = { cut: true, networks: ['air'] };
  await fetch(`${meadow.url}/sandbox/meadow`, { method: 'POST', body: JSON.stringify(move) });
  expect((await lost).reason).toBe('The connection was lost.');
  expect(await gone).toEqual({ serviceId: service });
  expect((await fetch(`${base}/secret/1.mp4`)).status).toBe(404);
  host.bleAdvertise?.('a room');
  guest.bleScan?.();
  const { peerId, info } = await guest.next('onBlePeer');
  expect(info).toBe('a room');
  const talk = host.next('onBleMessage');
  guest.bleSend?.(peerId, 'may I?');
  expect((await talk).text).toBe('may I?');
  const wifi = await host.startHotspot?.();
  await guest.joinWifi?.(wifi?.ssid ?? '', wifi?.password ?? '');
  expect((await guest.next('onServiceFound')).serviceId).toBe(service);

  // Whoever ends it leaves the other's network, too.
  guest.stopAll();
  const refused = guest.next('onSocketClosed');
  guest.connect(service);
  await refused;

  disk.close();
  await meadow.close();
}, 20_000);
