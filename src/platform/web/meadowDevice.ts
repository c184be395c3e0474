import type { NetworkInterface } from '../nativeModules';
import type { Nearby, NearbyEvents } from '../nearby';
import { Emitter } from './emitter';

type Order = { [key: string]: unknown; t: string };
type Read = { n: number; uri: string; from: number; to: number };
type Message = {
  event?: keyof NearbyEvents;
  facts?: object;
  read?: Read;
  answer?: { n: number; value?: unknown; error?: string };
};

export const newAddress = (): string =>
  `10.${[1, 2, 3].map(() => Math.floor(Math.random() * 255)).join('.')}`;

/** One of the devices in the sandbox's meadow. Its clock differs from all others' by hours, as between real ones. */
export class MeadowDevice extends Emitter<NearbyEvents> implements Nearby {
  private readonly zero = Math.random() * 1e8;
  private readonly socket: WebSocket;
  private readonly early: string[] = [];
  private readonly wishes = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  private hasWifi = false;
  private count = 0;
  /** The others may still close links of this page as it was before a reload. */
  private readonly page = Math.random().toString(36).slice(2);

  constructor(
    private readonly meadow: string,
    private readonly address = newAddress(),
  ) {
    super();
    this.socket = new WebSocket(`${meadow.replace(/^http/, 'ws')}/devices/${this.address}`);
    this.socket.binaryType = 'arraybuffer';
    this.socket.onopen = () => {
      for (const text of this.early.splice(0)) this.socket.send(text);
    };
    this.socket.onmessage = ({ data }) => this.take(JSON.parse(data), this.now());
  }

  private order(order: Order) {
    const text = JSON.stringify(order);
    if (this.socket.readyState === WebSocket.OPEN) this.socket.send(text);
    else this.early.push(text);
  }

  private ask<Answer>(order: Order): Promise<Answer> {
    const n = ++this.count;
    this.order({ ...order, n });
    return new Promise<unknown>((resolve, reject) =>
      this.wishes.set(n, { resolve, reject }),
    ) as Promise<Answer>;
  }

  private take({ event, facts, read, answer }: Message, receivedAt: number) {
    if (event) this.tell(event, { ...facts, ...(event === 'onFrame' && { receivedAt }) } as never);
    if (read) void this.read(read);
    if (!answer) return;
    const wish = this.wishes.get(answer.n);
    this.wishes.delete(answer.n);
    if (answer.error) wish?.reject(new Error(answer.error));
    else wish?.resolve(answer.value);
  }

  /** A piece of a shared file: its number in the first 4 bytes, the file's size in the next 8. */
  private async read({ n, uri, from, to }: Read) {
    const answer = await fetch(uri, { headers: { Range: `bytes=${from}-${to}` } }).catch(() => null);
    const piece = answer?.ok ? new Uint8Array(await answer.arrayBuffer()) : new Uint8Array();
    const size = Number(answer?.headers.get('Content-Range')?.split('/')[1] ?? piece.length);
    const bytes = new Uint8Array(12 + piece.length);
    const head = new DataView(bytes.buffer);
    head.setUint32(0, n);
    head.setFloat64(4, size);
    bytes.set(piece, 12);
    this.socket.send(bytes);
  }

  now = () => performance.now() + this.zero;

  listen() {
    this.order({ t: 'listen' });
    return 1000;
  }
  stopListening = () => this.order({ t: 'stopListening' });
  connect(host: string, port: number) {
    const id = `link${this.page}-${++this.count}`;
    this.order({ t: 'connect', id, host, port });
    return id;
  }
  connectByBluetooth(address: string) {
    const id = `air${this.page}-${++this.count}`;
    this.order({ t: 'connect', id, host: address, port: 0 });
    return id;
  }
  send = (ids: string[], text: string) => this.order({ t: 'send', ids, text });
  sendPong = (id: string, ping: number, t0: number, t1: number) =>
    this.send([id], JSON.stringify({ v: 1, t: 'pong', id: ping, t0, t1, t2: this.now() }));
  close = (id: string) => this.order({ t: 'close', id });

  share = (path: string, uri: string, type: string) =>
    this.order({ t: 'share', path, uri: new URL(uri, globalThis.location?.href).href, type });
  setPace() {}
  unshareAll = () => this.order({ t: 'unshareAll' });
  wayTo = (host: string) => `${this.meadow}/files/${this.address}/${host}`;

  say = (service: string, port: number, text: Record<string, string>) =>
    this.order({ t: 'say', room: { service, port, text } });
  withdraw = () => this.order({ t: 'withdraw' });
  browse = (on: boolean) => this.order({ t: 'browse', on });
  bluetooth = () => 'on';
  sayByBluetooth = (on: boolean) => this.order({ t: 'sayByBluetooth', on });
  hearByBluetooth = (on: boolean) => this.order({ t: 'hearByBluetooth', on });

  canMakeWifi = true;
  makeWifi() {
    this.hasWifi = true;
    return this.ask<{ ssid: string; password: string }>({ t: 'makeWifi' });
  }
  endWifi() {
    this.hasWifi = false;
    this.order({ t: 'endWifi' });
  }
  interfaces = (): NetworkInterface[] => [{ name: this.hasWifi ? 'ap0' : 'wlan0', address: this.address }];
  canJoinWifi = true;
  joinWifi = (ssid: string, password: string) => this.ask<void>({ t: 'joinWifi', ssid, password });
  leaveWifi = () => this.order({ t: 'leaveWifi' });

  stopAll = () => this.order({ t: 'stopAll' });
}
