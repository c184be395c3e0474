import { GuestRendezvous } from '@/together/guestRendezvous';
import { HostRendezvous } from '@/together/hostRendezvous';
import { pickCodeAddress, shortSession } from '@/together/joinCode';
import type { TogetherNative } from '@/together/native';
import type { HotspotInfo } from '@/together/records';
import type { Caps, Rendezvous, RendezvousAction, RendezvousEvent } from '@/together/rendezvous';
import { decodeInfo, encodeInfo, type RendezvousInfo } from '@/together/rendezvousWire';
import { generateKeyPair, type KeyPair } from '@/together/sealedBox';
import { setTogether } from '@/together/store';
import type { TimerHandle } from '@/together/timers';
import type { Time } from '../time';
import { displayName, type SessionRecord } from './common';

type Hears = {
  found(peerId: string, info: RendezvousInfo): void;
  lost(peerId: string): void;
  /** Somebody has found this device's room, and wants to meet. */
  called(peerId: string): void;
  changed(): void;
  makeWifi(): Promise<HotspotInfo | null>;
};

type Meets = {
  /** The host's user is to say whether the guest may come in. */
  asked?(name: string, have: boolean): void;
  /** The guest is in the host's network. */
  connect?(addrs: string[], port: number, rejoinKey: string): void;
  /** Told when nothing came of it. */
  failed(): void;
};
type Meeting = Meets & { machine: Rendezvous; timer?: TimerHandle };

/** Rooms by Bluetooth: found without a common network, and met to make one. */
export class Air {
  private readonly meetings = new Map<string, Meeting>();
  private readonly infos = new Map<string, RendezvousInfo>();
  private keyPair: KeyPair | null = null;
  private offered: string | null = null;
  /** Nobody wants to be asked with each film. */
  private hasAsked = false;

  constructor(
    private readonly native: TogetherNative,
    private readonly time: Time,
    private readonly on: Hears,
  ) {
    native.on('onBleState', ({ state }) => this.setState(state));
    native.on('onBlePeer', ({ peerId, info }) => this.hear(peerId, info));
    native.on('onBlePeerLost', ({ peerId }) => {
      this.infos.delete(peerId);
      on.lost(peerId);
    });
    native.on('onBleConnected', ({ peerId }) => on.called(peerId));
    native.on('onBleMessage', ({ peerId, text }) => {
      if (!this.hear(peerId, text)) this.handle(peerId, { type: 'MESSAGE', text });
    });
    native.on('onBleDisconnected', ({ peerId }) => this.handle(peerId, { type: 'LINK_LOST' }));
  }

  private setState(ble: string): void {
    setTogether({ ble });
    this.on.changed();
  }

  /** True for an offer, also one of another room than before. */
  private hear(peerId: string, text: string): boolean {
    const info = decodeInfo(text);
    const known = this.infos.get(peerId);
    if (!info || (known && known.session !== info.session)) return info !== null;
    this.infos.set(peerId, info);
    this.on.found(peerId, info);
    return true;
  }

  /** `asks`: the user, where the system wants it. */
  private async isOn(asks: boolean): Promise<boolean> {
    const { bleState, bleRequestPermission } = this.native;
    let state = (await bleState?.()) ?? null;
    if (asks && state === 'unauthorized') state = (await bleRequestPermission?.()) ?? state;
    if (state !== null) setTogether({ ble: state });
    return state === 'on';
  }

  async scan(asks: boolean): Promise<void> {
    if (await this.isOn(asks)) this.native.bleScan?.();
  }
  stopScan(): void {
    this.native.bleStopScan?.();
  }

  private get caps(): Caps {
    const { native } = this;
    return {
      name: displayName(),
      platform: 'android',
      canHotspot: 'startHotspot' in native,
      canJoinWifi: 'joinWifi' in native,
    };
  }

  /** `isWanted` may have changed while the user was asked. */
  async offer({ id, kind, title }: SessionRecord, isWanted: () => boolean): Promise<void> {
    const { name: host, canHotspot, canJoinWifi } = this.caps;
    const text = encodeInfo({ session: shortSession(id), host, title, kind, canHotspot, canJoinWifi });
    const asks = !this.hasAsked;
    this.hasAsked = true;
    if (text === this.offered || !(await this.isOn(asks)) || !isWanted()) return;
    this.offered = text;
    this.native.bleAdvertise?.(text);
    this.on.changed();
  }
  withdraw(): void {
    this.offered = null;
    this.native.bleStopAdvertising?.();
  }

  // Meeting

  private get keys() {
    const random = this.native.randomBytes;
    this.keyPair ??= generateKeyPair(random);
    return { keyPair: this.keyPair, random };
  }

  meetHost(peerId: string, memberId: string, meets: Meets): void {
    const info = this.infos.get(peerId);
    if (!info || this.meetings.has(peerId)) return;
    const self = { ...this.caps, memberId };
    const { session, host: hostName } = info;
    this.begin(peerId, new GuestRendezvous({ ...this.keys, self, session, hostName }), meets);
  }

  meetGuest(peerId: string, { id, key: rejoinKey }: SessionRecord, meets: Meets): void {
    if (this.meetings.has(peerId)) return;
    const session = shortSession(id);
    this.begin(peerId, new HostRendezvous({ ...this.keys, self: this.caps, session, rejoinKey }), meets);
  }

  private begin(peerId: string, machine: Rendezvous, meets: Meets): void {
    this.end(peerId);
    this.meetings.set(peerId, { ...meets, machine });
    this.run(peerId, machine.start());
  }

  handle(peerId: string, event: RendezvousEvent): void {
    const meeting = this.meetings.get(peerId);
    if (meeting) this.run(peerId, meeting.machine.handle(event));
  }

  /** A guest has come over the new network. */
  cameIn(memberId: string): void {
    for (const [peerId, { machine }] of [...this.meetings])
      if (machine.peer?.memberId === memberId) this.handle(peerId, { type: 'CONNECTED' });
  }

  private run(peerId: string, actions: RendezvousAction[]): void {
    for (const action of actions) {
      const meeting = this.meetings.get(peerId);
      if (meeting) this.act(peerId, meeting, action);
    }
  }

  private act(peerId: string, meeting: Meeting, action: RendezvousAction): void {
    const { native, time } = this;
    const handle = (event: RendezvousEvent) => this.handle(peerId, event);
    switch (action.type) {
      case 'send':
        native.bleSend?.(peerId, action.text);
        return;
      case 'setTimer':
        time.timers.clearTimeout(meeting.timer);
        meeting.timer = time.timers.setTimeout(() => handle({ type: 'TIMEOUT' }), action.ms);
        return;
      case 'askApproval':
        meeting.asked?.(action.name, action.have);
        return;
      case 'startHotspot':
        this.on.makeWifi().then(
          (made) => handle(made ? { type: 'HOTSPOT_READY', ...made } : { type: 'HOTSPOT_FAILED' }),
          () => handle({ type: 'HOTSPOT_FAILED' }),
        );
        return;
      case 'joinWifi':
        (native.joinWifi?.(action.ssid, action.password) ?? Promise.reject()).then(
          () => handle({ type: 'WIFI_JOINED' }),
          () => handle({ type: 'WIFI_FAILED' }),
        );
        return;
      case 'needAddresses': {
        const addrs = pickCodeAddress(native.addresses()).map(({ address }) => address);
        handle({ type: 'ADDRESSES', addrs, port: native.port() });
        return;
      }
      case 'connect':
        meeting.connect?.(action.addrs, action.port, action.rejoinKey);
        handle({ type: 'CONNECTED' });
        return;
      case 'progress':
        setTogether({ rendezvous: { text: action.text, failed: false } });
        return;
      case 'done':
        this.end(peerId);
        setTogether({ rendezvous: null });
        return;
      case 'fail':
        this.end(peerId);
        setTogether({ rendezvous: { text: action.message, failed: true } });
        meeting.failed();
    }
  }

  private end(peerId: string): void {
    this.time.timers.clearTimeout(this.meetings.get(peerId)?.timer);
    this.meetings.delete(peerId);
  }

  stop(): void {
    for (const peerId of [...this.meetings.keys()]) this.end(peerId);
    this.infos.clear();
    this.offered = null;
    this.native.bleStopAll?.();
  }
}
