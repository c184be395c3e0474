import {
  type Bodies,
  decodeRendezvous,
  encodeRendezvous,
  type RendezvousMessage,
  readBody,
} from './rendezvousWire';
import { deriveKey, type KeyPair, open, seal } from './sealedBox';

// How a guest and a host without a common network get one: they greet each other, the guest asks to come in, one of them
// makes a Wi-Fi network, and the other joins it. Nothing here waits or sends: whoever runs it does what it says.

/** In milliseconds. */
export const TIMERS = { answer: 15_000, approval: 120_000, wifi: 45_000, connect: 20_000 };

export type Caps = {
  name: string;
  platform: 'android' | 'apple';
  canHotspot: boolean;
  canJoinWifi: boolean;
  memberId?: string;
};
type Maker = 'host' | 'guest';

export type RendezvousEvent =
  | { type: 'MESSAGE'; text: string }
  | { type: 'TIMEOUT' | 'LINK_LOST' | 'CANCEL' | 'APPROVE' | 'DECLINE' }
  | { type: 'HOTSPOT_READY'; ssid: string; password: string }
  | { type: 'ADDRESSES'; addrs: string[]; port: number }
  | { type: 'HOTSPOT_FAILED' | 'WIFI_JOINED' | 'WIFI_FAILED' | 'CONNECTED' };

export type RendezvousAction =
  | { type: 'send'; text: string }
  | { type: 'setTimer'; ms: number }
  | { type: 'askApproval'; name: string; have: boolean }
  | { type: 'startHotspot' | 'needAddresses' | 'done' }
  | { type: 'joinWifi'; ssid: string; password: string }
  | { type: 'connect'; addrs: string[]; port: number; rejoinKey: string }
  | { type: 'progress'; text: string }
  | { type: 'fail'; reason: Reason; message: string };

export type Reason =
  | 'needs-wifi'
  | 'hotspot'
  | 'wifi'
  | 'connect'
  | 'timeout'
  | 'cancelled'
  | 'protocol'
  | 'setup'
  | 'declined'
  | 'link-lost'
  | 'peer-error';

const NEEDS_WIFI = 'These devices cannot make a Wi-Fi link. Connect both devices to the same Wi-Fi network.';
const SETUP = 'The Bluetooth link is not set up correctly.';

/** When the other device says so. */
const TOLD: Partial<Record<Reason, (name: string) => string>> = {
  'needs-wifi': () => NEEDS_WIFI,
  hotspot: (name) => `${name}'s phone cannot make a Wi-Fi link.`,
  wifi: (name) => `${name} cannot join the Wi-Fi.`,
  connect: (name) => `${name} cannot connect.`,
  timeout: (name) => `${name} stopped because this device did not answer in time.`,
  cancelled: (name) => `${name} stopped.`,
  protocol: (name) => `${name} cannot read the messages of this device.`,
  setup: () => SETUP,
};

function ownFailure(reason: Reason, name: string, ssid: string): string {
  switch (reason) {
    case 'needs-wifi':
      return NEEDS_WIFI;
    case 'hotspot':
      return 'This phone cannot make a Wi-Fi link.';
    case 'wifi':
      return ssid ? `This device cannot join the Wi-Fi “${ssid}”.` : 'This device cannot join the Wi-Fi.';
    case 'connect':
      return `Cannot connect to ${name}.`;
    case 'timeout':
      return `${name} does not answer.`;
    case 'link-lost':
      return `The Bluetooth link to ${name} is lost.`;
    case 'cancelled':
      return 'Stopped.';
    case 'protocol':
      return `${name} sent a message that is not correct.`;
    case 'setup':
      return SETUP;
    default:
      return `${name} stopped.`;
  }
}

export const canMakeWifi = ({ platform, canHotspot }: Caps): boolean => platform === 'android' && canHotspot;

/** The host rather than the guest; null when neither can. */
export function chooseMaker(host: Caps, guest: Caps): Maker | null {
  if (canMakeWifi(host) && guest.canJoinWifi) return 'host';
  return canMakeWifi(guest) && host.canJoinWifi ? 'guest' : null;
}

export type RendezvousOptions = { self: Caps; keyPair: KeyPair; random: (count: number) => Uint8Array };

export abstract class Rendezvous<State extends string = string> {
  peer: Caps | null = null;
  protected maker: Maker | null = null;
  protected ssid = '';
  private key: Uint8Array | null = null;
  private actions: RendezvousAction[] = [];
  private said = '';
  private isOver = false;

  protected constructor(
    protected readonly options: RendezvousOptions,
    protected state: State,
  ) {}

  /** How the other one is called. */
  protected abstract get name(): string;
  /** The Wi-Fi link has taken over. */
  protected abstract get needsNoAir(): boolean;
  protected abstract begin(): void;
  protected abstract hear(message: RendezvousMessage): void;
  protected abstract take(event: Exclude<RendezvousEvent, { type: 'MESSAGE' }>): void;

  start(): RendezvousAction[] {
    return this.run(() => this.begin());
  }

  handle(event: RendezvousEvent): RendezvousAction[] {
    return this.run(() => {
      if (event.type === 'MESSAGE') this.read(event.text);
      else if (event.type === 'TIMEOUT') this.fail('timeout');
      else if (event.type === 'CANCEL') this.fail('cancelled');
      else if (event.type !== 'LINK_LOST') this.take(event);
      else if (!this.needsNoAir) this.fail('link-lost', false);
    });
  }

  private run(step: () => void): RendezvousAction[] {
    this.actions = [];
    if (!this.isOver) step();
    // The same words twice say nothing new.
    return this.actions.filter((action) => {
      if (action.type !== 'progress') return true;
      const isNew = action.text !== this.said;
      this.said = action.text;
      return isNew;
    });
  }

  private read(text: string): void {
    const message = decodeRendezvous(text);
    if (message?.t !== 'error') {
      if (message) this.hear(message);
      return;
    }
    const known = Object.keys(TOLD).find((reason) => reason === message.reason) as Reason | undefined;
    const tell = known && TOLD[known];
    this.over(known ?? 'peer-error', tell ? tell(this.name) : `${this.name} stopped.`);
  }

  protected do(...actions: RendezvousAction[]): void {
    this.actions.push(...actions);
  }
  protected say(text: string): void {
    this.do({ type: 'progress', text });
  }
  protected wait(ms: number): void {
    this.do({ type: 'setTimer', ms });
  }
  protected send(message: RendezvousMessage): void {
    this.do({ type: 'send', text: encodeRendezvous(message) });
  }

  protected greet(more: { memberId?: string; session?: string }): void {
    const { self, keyPair } = this.options;
    const { platform, canHotspot, canJoinWifi, name } = self;
    this.send({ t: 'hello', pub: keyPair.pub, platform, canHotspot, canJoinWifi, name, ...more });
  }

  /** False when no common key comes of it. */
  protected know({ pub, ...caps }: Extract<RendezvousMessage, { t: 'hello' }>, session: string): boolean {
    const { platform, canHotspot, canJoinWifi, name = '', memberId } = caps;
    this.peer = { name, platform, canHotspot, canJoinWifi, memberId };
    this.key = deriveKey(this.options.keyPair, pub, session);
    return this.key !== null;
  }

  protected sendBody<Name extends keyof Bodies>(body: Bodies[Name] & { t: Name }): void {
    if (this.key)
      this.send({ t: body.t, box: seal(this.key, body, this.options.random) } as RendezvousMessage);
  }
  protected openBody<Name extends keyof Bodies>(type: Name, message: RendezvousMessage): Bodies[Name] | null {
    return message.t === type && 'box' in message && this.key
      ? readBody(type, open(this.key, message.box))
      : null;
  }

  /** Both can be the one who makes the network. False when it is none that others could join. */
  protected sendWifi({ ssid, password }: { ssid: string; password: string }): boolean {
    const body = readBody('wifi', { t: 'wifi', ssid, password });
    if (!body) {
      this.fail('hotspot');
      return false;
    }
    this.ssid = ssid;
    this.sendBody<'wifi'>(body);
    return true;
  }
  protected joinWifi({ ssid, password }: Bodies['wifi']): void {
    this.ssid = ssid;
    this.say(`Joining the Wi-Fi “${ssid}”…`);
    this.wait(TIMERS.wifi);
    this.do({ type: 'joinWifi', ssid, password });
  }

  protected finish(): void {
    this.isOver = true;
    this.say('Connected.');
    this.do({ type: 'done' });
  }

  protected fail(reason: Reason, tellsPeer = true): void {
    if (tellsPeer) this.send({ t: 'error', reason });
    this.over(reason, ownFailure(reason, this.name, this.ssid));
  }
  protected over(reason: Reason, message: string): void {
    this.isOver = true;
    this.do({ type: 'fail', reason, message });
  }
}
