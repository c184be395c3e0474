import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type Context, Hono } from 'hono';
import { cors } from 'hono/cors';
import { type WebSocket, WebSocketServer } from 'ws';

const PIECE = 512 * 1024;
const AIR = 'air';

/** What a device asks for; each kind has some of these. */
type Order = Record<'t' | 'id' | 'host' | 'text' | 'path' | 'uri' | 'type' | 'ssid' | 'password', string> & {
  n?: number;
  ids: string[];
  port: number;
  room: Room;
  on: boolean;
};
type Room = { service: string; port: number; text: Record<string, string> };
type Share = { uri: string; type: string };
type Device = {
  id: string;
  socket: WebSocket;
  /** Who shares one of these hears and reaches the other. "air" is Bluetooth. */
  networks: Set<string>;
  own?: { ssid: string; password: string };
  listens: boolean;
  browses: boolean;
  hearsAir: boolean;
  room: Room | null;
  /** Rooms that it has been told of. */
  known: Set<string>;
  saysAir: boolean;
  shares: Map<string, Share>;
  reads: Map<number, (bytes: Buffer) => void>;
};
type Link = { ends: [Device, Device]; network: string };

/**
 * A place where browsers play devices that find and reach each other, as over Wi-Fi and Bluetooth. `POST
 * /sandbox/meadow` {device?, networks?, delay?, cut?}: who is on which network, a delay in ms from - to, links that break.
 */
export const createMeadow = () => {
  const devices = new Map<string, Device>();
  const links = new Map<string, Link>();
  let delay: [number, number] = [0, 0];
  let count = 0;

  const tell = ({ socket }: Device, message: object) => socket.send(JSON.stringify(message));
  const event = (device: Device, name: string, facts: object) => tell(device, { event: name, facts });
  const common = (one: Device, other: Device) =>
    [...one.networks].find((name) => name !== AIR && other.networks.has(name));

  // One line after the other, however long each takes.
  const ways = new Map<string, Promise<void>>();
  const later = (way: string, act: () => void) => {
    const wait = delay[0] + Math.random() * (delay[1] - delay[0]);
    const due = new Promise((resolve) => setTimeout(resolve, wait));
    ways.set(
      way,
      Promise.all([ways.get(way), due]).then(() => act()),
    );
  };

  const close = (id: string, by?: Device) => {
    const link = links.get(id);
    links.delete(id);
    for (const end of link?.ends ?? [])
      event(end, 'onSocketClosed', { socketId: id, reason: end === by ? 'closed' : 'lost' });
  };

  const orders: Record<string, (device: Device, order: Order) => unknown> = {
    listen: (device) => (device.listens = true),
    stopListening: (device) => (device.listens = false),
    connect(device, { id, host, port }) {
      const other = devices.get(host);
      const network = port === 0 ? AIR : other && common(device, other);
      const isThere = other && network && (port === 0 ? other.saysAir : other.listens);
      if (!isThere) return event(device, 'onSocketClosed', { socketId: id, reason: 'unreachable' });
      links.set(id, { ends: [device, other], network });
      event(other, 'onSocketOpen', { socketId: id, inbound: true });
      event(device, 'onSocketOpen', { socketId: id, inbound: false });
    },
    send(device, { ids, text }) {
      for (const id of ids) {
        const other = links.get(id)?.ends.find((end) => end !== device);
        if (other)
          later(`${device.id} ${id}`, () => links.has(id) && event(other, 'onFrame', { socketId: id, text }));
      }
    },
    close: (device, { id }) => close(id, device),
    share: (device, { path, uri, type }) => device.shares.set(path, { uri, type }),
    unshareAll: (device) => device.shares.clear(),
    say: (device, { room }) => (device.room = room),
    withdraw: (device) => (device.room = null),
    browse: (device, { on }) => (device.browses = on),
    sayByBluetooth: (device, { on }) => (device.saysAir = on),
    hearByBluetooth: (device, { on }) => (device.hearsAir = on),
    makeWifi(device) {
      device.own = { ssid: `Meadow_${++count}`, password: `grass-${count}-wet` };
      device.networks.add(device.own.ssid);
      return device.own;
    },
    endWifi(device) {
      const name = device.own?.ssid;
      for (const { networks } of devices.values()) if (name) networks.delete(name);
      for (const [id, { network }] of links) if (network === name) close(id);
      device.own = undefined;
    },
    joinWifi(device, { ssid, password }) {
      const owner = [...devices.values()].find(({ own }) => own?.ssid === ssid && own.password === password);
      if (!owner) throw new Error('The network was not joined.');
      device.networks.add(ssid);
    },
    leaveWifi(device) {
      for (const name of device.networks)
        if (name.startsWith('Meadow_') && name !== device.own?.ssid) device.networks.delete(name);
    },
    stopAll(device) {
      Object.assign(device, { listens: false, browses: false, room: null });
      device.shares.clear();
      for (const [id, { ends }] of links) if (ends.includes(device)) close(id, device);
    },
  };

  /** A device is known by its address, which it chose itself. */
  const enter = (id: string, socket: WebSocket) => {
    const device: Device = {
      id,
      socket,
      networks: new Set(['home', AIR]),
      listens: false,
      browses: false,
      hearsAir: false,
      room: null,
      known: new Set(),
      saysAir: false,
      shares: new Map(),
      reads: new Map(),
    };
    devices.set(id, device);
    socket.on('message', (data: Buffer, isBinary) => {
      if (isBinary) return device.reads.get(data.readUInt32BE(0))?.(data);
      const order = JSON.parse(data.toString()) as Order;
      let answer: object;
      try {
        answer = { value: orders[order.t]?.(device, order) };
      } catch (failure) {
        answer = { error: (failure as Error).message };
      }
      if (order.n) tell(device, { answer: { ...answer, n: order.n } });
    });
    socket.on('close', () => {
      // Loaded again, a page comes before its old self has gone.
      if (devices.get(id) === device) devices.delete(id);
      for (const [link, { ends }] of links) if (ends.includes(device)) close(link);
    });
  };

  const speak = setInterval(() => {
    for (const device of devices.values()) {
      const old = device.known;
      device.known = new Set();
      for (const one of devices.values()) {
        if (one.saysAir && device.hearsAir && one !== device)
          event(device, 'onBluetooth', { address: one.id, channel: 0 });
        if (!one.room || !device.browses || !common(one, device)) continue;
        event(device, 'onRoom', { ...one.room, host: one.id });
        device.known.add(one.room.service);
      }
      for (const service of old)
        if (device.browses && !device.known.has(service)) event(device, 'onRoomLost', { service });
    }
  }, 1000);
  speak.unref();

  const read = (device: Device, uri: string, from: number, to: number) =>
    new Promise<{ size: number; bytes: Buffer }>((resolve) => {
      const n = ++count;
      device.reads.set(n, (data) => {
        device.reads.delete(n);
        resolve({ size: data.readDoubleBE(4), bytes: data.subarray(12) });
      });
      tell(device, { read: { n, uri, from, to } });
    });

  /** A piece is asked for when the player has taken the one before. */
  const sendShared = async (context: Context) => {
    const [asker, device] = ['asker', 'device'].map((it) => devices.get(context.req.param(it) ?? ''));
    const share = device?.shares.get(context.req.path.replace(/^\/files\/[^/]+\/[^/]+/, ''));
    const isNear = () => asker && device && devices.get(device.id) === device && !!common(asker, device);
    if (!device || !share || !isNear()) return context.notFound();
    const range = context.req.header('Range')?.match(/bytes=(\d+)-(\d*)/);
    const from = Number(range?.[1] ?? 0);
    const first = await read(device, share.uri, from, from + PIECE - 1);
    const last = Math.min(Number(range?.[2] || Number.POSITIVE_INFINITY), first.size - 1);
    let at = from;
    const body = new ReadableStream<Uint8Array>(
      {
        async pull(stream) {
          if (!isNear()) return context.env.incoming.socket.destroy();
          const { bytes } = at === from ? first : await read(device, share.uri, at, at + PIECE - 1);
          stream.enqueue(bytes.subarray(0, last - at + 1));
          at += bytes.length;
          if (at > last || !bytes.length) stream.close();
        },
      },
      { highWaterMark: 0 },
    );
    return context.body(body, range ? 206 : 200, {
      'Accept-Ranges': 'bytes',
      'Content-Type': share.type,
      'content-length': `${last - from + 1}`,
      ...(range && { 'Content-Range': `bytes ${from}-${last}/${first.size}` }),
    });
  };

  const app = new Hono();
  app.use(cors({ origin: '*', exposeHeaders: ['Content-Range'] }));
  app.get('/files/:asker/:device/*', sendShared);
  app.post('/sandbox/meadow', async (context) => {
    const wish = await context.req.json();
    if (wish.delay) delay = wish.delay;
    for (const device of devices.values()) {
      if (wish.device && wish.device !== device.id) continue;
      if (wish.networks) device.networks = new Set(wish.networks);
      for (const [id, { ends }] of links) if (wish.cut && ends.includes(device)) close(id);
    }
    return context.json([...devices.keys()]);
  });

  const server = new WebSocketServer({ noServer: true });
  return {
    fetch: app.fetch,
    upgrade(request: IncomingMessage, socket: Duplex, head: Buffer) {
      const id = request.url?.match(/^\/devices\/([\d.]+)$/)?.[1];
      if (id) server.handleUpgrade(request, socket, head, (accepted) => enter(id, accepted));
      else socket.destroy();
    },
    close() {
      clearInterval(speak);
      for (const client of server.clients) client.terminate();
    },
  };
};
