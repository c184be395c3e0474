import type { Nearby } from '@/platform/nearby';
import { airTalks } from './airTalks';
import { hex } from './joinCode';

// What rooms ask of a device, made of what the device gives.

export type NearbyAddress = { address: string; kind: 'hotspot' | 'wifi' | 'ethernet' | 'other' };
type Facts = Record<string, string>;
type Right = 'wifi' | 'bluetooth';

export type TogetherEvents = {
  onSocketOpen: { socketId: string; inbound: boolean };
  onFrame: { socketId: string; text: string; receivedAt: number };
  onSocketClosed: { socketId: string; reason: string };
  onServiceFound: { serviceId: string; txt: Facts };
  onServiceLost: { serviceId: string };
  onHotspot: { state: string; message?: string };
  onBleState: { state: string };
  onBlePeer: { peerId: string; info: string };
  onBlePeerLost: { peerId: string };
  /** Somebody has answered to what this device offers. */
  onBleConnected: { peerId: string };
  onBleMessage: { peerId: string; text: string };
  onBleDisconnected: { peerId: string };
};

export type Surroundings = {
  interfaces(): { name?: string; address: string }[];
  fillRandom(bytes: Uint8Array): Uint8Array;
  /** Asks the user where Android wants it: false when refused. */
  mayUse(what: Right): Promise<boolean>;
  isAllowed(what: Right): Promise<boolean>;
  openSettings(): void;
};

const REASONS: Record<string, string> = {
  unreachable: 'The other device does not answer.',
  lost: 'The connection was lost.',
  slow: 'The connection was too slow.',
};

function kindOf(name = ''): NearbyAddress['kind'] {
  if (/^(ap|swlan|softap|wlan[1-9]|wigig)/.test(name)) return 'hotspot';
  if (name.startsWith('wlan')) return 'wifi';
  return name.startsWith('eth') ? 'ethernet' : 'other';
}

export function togetherNative(nearby: Nearby, around: Surroundings) {
  const listeners = new Map<string, Set<(event: never) => void>>();
  const tell = <Name extends keyof TogetherEvents>(name: Name, event: TogetherEvents[Name]) => {
    for (const listener of [...(listeners.get(name) ?? [])]) listener(event as never);
  };

  const randomBytes = (count: number): Uint8Array => {
    try {
      return around.fillRandom(new Uint8Array(count));
    } catch {
      throw new Error('No secure random source.');
    }
  };

  // Rooms on the network

  type Place = { host: string; port: number; said: string };
  const places = new Map<string, Place>();
  let own: { service: string; port: number } | null = null;

  nearby.addListener('onRoom', ({ service, host, port, text }) => {
    const known = places.get(service)?.said;
    const said = JSON.stringify(text);
    places.set(service, { host, port, said });
    if (known !== said) tell('onServiceFound', { serviceId: service, txt: text });
  });
  nearby.addListener('onRoomLost', ({ service }) => {
    if (places.delete(service)) tell('onServiceLost', { serviceId: service });
  });

  // Links, on the network and in the air

  const air = airTalks(nearby, around, tell);
  nearby.addListener('onSocketOpen', (event) => air.opened(event) || tell('onSocketOpen', event));
  nearby.addListener('onFrame', (event) => air.heard(event) || tell('onFrame', event));
  nearby.addListener('onSocketClosed', ({ socketId, reason }) => {
    if (!air.closed(socketId)) tell('onSocketClosed', { socketId, reason: REASONS[reason] ?? '' });
  });
  nearby.addListener('onHotspot', (event) => tell('onHotspot', event));

  const native = {
    /** Never jumps. Frames are stamped by it as they arrive. */
    monotonicNow: () => nearby.now(),
    randomBytes,

    /** Without an advert only a code leads here. */
    startServer(name: string, txt: Facts | null) {
      own = { service: `${name} ${hex(randomBytes(4))}`, port: nearby.listen() };
      if (txt) native.updateAdvert(txt);
      return own;
    },
    /** Of the server; 0 without one. */
    port: () => own?.port ?? 0,
    /** The name by which others find it. */
    service: () => own?.service ?? '',
    stopAdvertising: () => nearby.withdraw(),
    updateAdvert(txt: Facts) {
      if (own) nearby.say(own.service, own.port, txt);
    },
    stopServer() {
      nearby.withdraw();
      nearby.stopListening();
      own = null;
    },

    shareFile: (path: string, file: string, type: string) => nearby.share(path, file, type),
    /** Bytes a second as the file plays. */
    setPace: (path: string, pace: number) => nearby.setPace(path, pace),
    unshareAll: () => nearby.unshareAll(),

    startBrowsing: () => nearby.browse(true),
    stopBrowsing() {
      nearby.browse(false);
      // Their addresses are still needed; found again, they are told anew.
      for (const place of places.values()) place.said = '';
    },

    connect(serviceId: string) {
      const place = places.get(serviceId);
      return nearby.connect(place?.host ?? '0.0.0.0', place?.port ?? 1);
    },
    connectAddress: (host: string, port: number) => nearby.connect(host, port),
    send: (ids: string[], text: string) => nearby.send(ids, text),
    sendPong: (id: string, ping: number, t0: number, t1: number) => nearby.sendPong(id, ping, t0, t1),
    close: (id: string) => nearby.close(id),

    /** What the paths of that device's files follow; null when it is gone. */
    mediaBase(target: { serviceId: string } | { host: string; port: number }): string | null {
      const place = 'serviceId' in target ? places.get(target.serviceId) : target;
      return place ? nearby.wayTo(place.host, place.port) : null;
    },

    addresses: (): NearbyAddress[] =>
      around.interfaces().map(({ name, address }) => ({ address, kind: kindOf(name) })),
    openSettings: around.openSettings,
    /**
     * Links, server and search. A network that this device makes stays, since others may still use it; from another's it
     * goes, since that leads nowhere else.
     */
    stopAll() {
      native.stopBrowsing();
      native.stopServer();
      nearby.stopAll();
      if (nearby.canJoinWifi) nearby.leaveWifi();
    },

    ...(nearby.canMakeWifi && {
      async startHotspot() {
        if (!(await around.mayUse('wifi')))
          throw new Error('Quorvane needs your permission to make a hotspot.');
        return nearby.makeWifi();
      },
      stopHotspot: () => nearby.endWifi(),
    }),
    ...(nearby.canJoinWifi && {
      async joinWifi(ssid: string, password: string) {
        await around.mayUse('wifi');
        await nearby.joinWifi(ssid, password);
      },
    }),

    ...(nearby.bluetooth() !== 'unsupported' && air.controls),

    /** Returns what ends it. */
    on<Name extends keyof TogetherEvents>(name: Name, listener: (event: TogetherEvents[Name]) => void) {
      const set = listeners.get(name) ?? new Set();
      listeners.set(name, set.add(listener));
      return () => void set.delete(listener);
    },
  };
  return native;
}

export type TogetherNative = ReturnType<typeof togetherNative>;
