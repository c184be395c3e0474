import type { Nearby } from '@/platform/nearby';

// What rooms ask of a device, made of what the device gives. Over Bluetooth a host says first what it offers; whoever
// answers wants to come in.

export type NearbyAddress = { address: string; kind: 'hotspot' | 'wifi' | 'ethernet' | 'other' };
type Facts = Record<string, string>;
type Right = 'wifi' | 'bluetooth';

/** Whoever makes up more rooms in the air doesn't get all of the phone. */
const MOST_TALKS = 16;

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

/** Each message is a JSON text within a line, whatever it holds; null for what a stranger made up. */
function readAir(line: string): string | null {
  try {
    const text: unknown = JSON.parse(line);
    return typeof text === 'string' ? text : null;
  } catch {
    return null;
  }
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

  // Rooms in the air

  type Talk = { id: string; inbound: boolean; begun: boolean };
  const talks = new Map<string, Talk>();
  let offer: string | null = null;
  const peerOf = (id: string) => [...talks].find(([, talk]) => talk.id === id)?.[0];

  nearby.addListener('onBluetooth', ({ address, channel }) => {
    if (talks.has(address) || talks.size >= MOST_TALKS) return;
    talks.set(address, { id: nearby.connectByBluetooth(address, channel), inbound: false, begun: false });
  });

  nearby.addListener('onSocketOpen', (event) => {
    const { socketId: id, inbound } = event;
    if (!id.startsWith('air')) return tell('onSocketOpen', event);
    if (!inbound) return;
    talks.set(id, { id, inbound, begun: false });
    if (offer) nearby.send([id], JSON.stringify(offer));
  });

  nearby.addListener('onFrame', (event) => {
    const peerId = peerOf(event.socketId);
    const talk = peerId && talks.get(peerId);
    if (!talk) return tell('onFrame', event);
    const text = readAir(event.text);
    if (text === null) return;
    if (!talk.inbound && !talk.begun) return tell('onBlePeer', { peerId, info: text });
    if (!talk.begun) tell('onBleConnected', { peerId });
    talk.begun = true;
    tell('onBleMessage', { peerId, text });
  });

  nearby.addListener('onSocketClosed', ({ socketId, reason }) => {
    const peerId = peerOf(socketId);
    const talk = peerId && talks.get(peerId);
    if (!talk) return tell('onSocketClosed', { socketId, reason: REASONS[reason] ?? '' });
    talks.delete(peerId);
    if (talk.begun) tell('onBleDisconnected', { peerId });
    if (!talk.inbound) tell('onBlePeerLost', { peerId });
  });

  nearby.addListener('onHotspot', (event) => tell('onHotspot', event));

  const bleState = async () => {
    const state = nearby.bluetooth();
    return state === 'unsupported' || (await around.isAllowed('bluetooth')) ? state : 'unauthorized';
  };
  nearby.addListener('onBluetoothState', async () => tell('onBleState', { state: await bleState() }));

  const hangUp = (inbound: boolean) => {
    for (const talk of talks.values()) if (talk.inbound === inbound && !talk.begun) nearby.close(talk.id);
  };

  const native = {
    /** Never jumps. Frames are stamped by it as they arrive. */
    monotonicNow: () => nearby.now(),
    randomBytes,

    /** Without an advert only a code leads here. */
    startServer(name: string, txt: Facts | null) {
      const mark = Array.from(randomBytes(4), (byte) => byte.toString(16).padStart(2, '0')).join('');
      own = { service: `${name} ${mark}`, port: nearby.listen() };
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

    ...(nearby.bluetooth() !== 'unsupported' && {
      bleState,
      async bleRequestPermission() {
        await around.mayUse('bluetooth');
        return bleState();
      },
      bleAdvertise(info: string) {
        offer = info;
        nearby.sayByBluetooth(true);
        for (const { id, inbound } of talks.values()) if (inbound) nearby.send([id], JSON.stringify(info));
      },
      bleStopAdvertising() {
        offer = null;
        nearby.sayByBluetooth(false);
        hangUp(true);
      },
      bleScan: () => nearby.hearByBluetooth(true),
      bleStopScan() {
        nearby.hearByBluetooth(false);
        hangUp(false);
      },
      bleSend(peerId: string, text: string) {
        const talk = talks.get(peerId);
        if (!talk) return tell('onBleDisconnected', { peerId });
        talk.begun = true;
        nearby.send([talk.id], JSON.stringify(text));
      },
      bleStopAll() {
        offer = null;
        nearby.sayByBluetooth(false);
        nearby.hearByBluetooth(false);
        for (const { id } of talks.values()) nearby.close(id);
      },
    }),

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
