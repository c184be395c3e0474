import type { Chance } from '../../sandbox/seed/random';
import type { Nearby, NearbyEvents, Room } from '../../src/platform/nearby';
import { Emitter } from '../../src/platform/web/emitter';

const ROOMS_EVERY_MS = 1000;

type Link = { ends: [StreetPhone, StreetPhone]; due: number };

/** Phones that are near each other, for tests in which time is made up. Lines take 5 to 40 ms. */
export class Street {
  readonly phones: StreetPhone[] = [];
  readonly links = new Map<string, Link>();
  private count = 0;

  constructor(readonly luck: Chance) {
    setInterval(() => {
      for (const phone of this.phones) phone.hearRooms();
    }, ROOMS_EVERY_MS);
  }

  phone(): StreetPhone {
    const phone = new StreetPhone(this, `10.0.0.${this.phones.length + 1}`);
    this.phones.push(phone);
    return phone;
  }

  open(from: StreetPhone, host: string): string {
    const id = `link${++this.count}`;
    const to = this.phones.find(({ address }) => address === host);
    setTimeout(
      () => {
        if (!to?.listens || to.place !== from.place) {
          from.hear('onSocketClosed', { socketId: id, reason: 'unreachable' });
          return;
        }
        this.links.set(id, { ends: [from, to], due: 0 });
        to.hear('onSocketOpen', { socketId: id, inbound: true });
        from.hear('onSocketOpen', { socketId: id, inbound: false });
      },
      this.luck.whole(5, 40),
    );
    return id;
  }

  carry(from: StreetPhone, id: string, text: string): void {
    const link = this.links.get(id);
    const to = link?.ends.find((end) => end !== from);
    if (!link || !to) return;
    link.due = Math.max(link.due, Date.now() + this.luck.whole(5, 40));
    setTimeout(() => {
      if (this.links.get(id) === link) to.hear('onFrame', { socketId: id, text, receivedAt: to.now() });
    }, link.due - Date.now());
  }

  close(id: string, by?: StreetPhone): void {
    const { ends = [] } = this.links.get(id) ?? {};
    this.links.delete(id);
    for (const end of ends)
      end.hear('onSocketClosed', { socketId: id, reason: end === by ? 'closed' : 'lost' });
  }

  /** These hear and reach only each other. */
  tear(phones: readonly StreetPhone[], place = 'elsewhere'): void {
    for (const phone of phones) phone.place = place;
    for (const [id, { ends }] of [...this.links]) if (ends[0].place !== ends[1].place) this.close(id);
  }
  /** All are together again. Nobody's own line breaks by it. */
  mend(): void {
    for (const phone of this.phones) phone.place = 'home';
  }

  cut(phone: StreetPhone): void {
    for (const [id, { ends }] of [...this.links]) if (ends.includes(phone)) this.close(id);
  }
}

export class StreetPhone extends Emitter<NearbyEvents> implements Nearby {
  place = 'home';
  listens = false;
  private browses = false;
  room: Room | null = null;
  private known = new Set<string>();
  private readonly zero: number;

  constructor(
    private readonly street: Street,
    readonly address: string,
  ) {
    super();
    this.zero = street.luck.whole(0, 1e8);
  }

  hear<Name extends keyof NearbyEvents>(name: Name, event: Parameters<NearbyEvents[Name]>[0]): void {
    this.tell(name, ...([event] as Parameters<NearbyEvents[Name]>));
  }
  hearRooms(): void {
    const before = this.known;
    if (!this.browses) return;
    this.known = new Set();
    for (const { room, address, place } of this.street.phones) {
      if (!room || place !== this.place) continue;
      this.known.add(room.service);
      this.hear('onRoom', { ...room, host: address });
    }
    for (const service of before) if (!this.known.has(service)) this.hear('onRoomLost', { service });
  }
  walk(place: string): void {
    this.place = place;
    this.street.cut(this);
  }

  now = () => Date.now() + this.zero;
  listen() {
    this.listens = true;
    return 1000;
  }
  stopListening() {
    this.listens = false;
  }
  connect = (host: string) => this.street.open(this, host);
  connectByBluetooth = () => '';
  send(ids: string[], line: string) {
    for (const id of ids) this.street.carry(this, id, line);
  }
  sendPong = (id: string, ping: number, t0: number, t1: number) =>
    this.send([id], JSON.stringify({ v: 1, t: 'pong', id: ping, t0, t1, t2: this.now() }));
  close = (id: string) => this.street.close(id, this);

  share() {}
  setPace() {}
  unshareAll() {}
  wayTo = (host: string) => `http://${host}`;

  say(service: string, port: number, text: Record<string, string>) {
    this.room = { service, port, text };
  }
  withdraw() {
    this.room = null;
  }
  browse(on: boolean) {
    this.browses = on;
  }
  bluetooth = () => 'unsupported';
  sayByBluetooth() {}
  hearByBluetooth() {}
  canMakeWifi = false;
  makeWifi = () => Promise.reject(new Error('no'));
  endWifi() {}
  canJoinWifi = false;
  joinWifi = () => Promise.reject(new Error('no'));
  leaveWifi() {}
  stopAll() {
    this.listens = false;
    this.browses = false;
    this.room = null;
    for (const [id, { ends }] of [...this.street.links]) if (ends.includes(this)) this.street.close(id, this);
  }
}
