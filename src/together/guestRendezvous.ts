import {
  canMakeWifi,
  chooseMaker,
  Rendezvous,
  type RendezvousEvent,
  type RendezvousOptions,
  TIMERS,
} from './rendezvous';
import type { Bodies, RendezvousMessage } from './rendezvousWire';

type State =
  | 'waiting-hello'
  | 'waiting-approval'
  | 'making-wifi'
  | 'waiting-wifi'
  | 'joining-wifi'
  | 'waiting-addr'
  | 'connecting';

type GuestOptions = RendezvousOptions & {
  /** As the host's offer names it. */
  session: string;
  hostName: string;
};

/** The guest's side. */
export class GuestRendezvous extends Rendezvous<State> {
  private rejoinKey = '';
  private place: Bodies['addr'] | null = null;
  private hasWifi = false;

  constructor(private readonly guest: GuestOptions) {
    super(guest, 'waiting-hello');
  }

  protected get name(): string {
    return this.guest.hostName || this.peer?.name || 'the host';
  }
  protected get needsNoAir(): boolean {
    return this.state === 'connecting';
  }

  protected begin(): void {
    this.greet({ memberId: this.guest.self.memberId });
    this.wait(TIMERS.answer);
  }

  protected hear(message: RendezvousMessage): void {
    const { state } = this;
    if (state === 'waiting-hello' && message.t === 'hello') this.hello(message);
    else if (state === 'waiting-approval') this.answered(message);
    else if (message.t === 'addr' && !this.place && this.maker) {
      this.place = this.openBody('addr', message);
      this.connect();
    } else if (state === 'waiting-wifi') {
      const wifi = this.openBody('wifi', message);
      if (!wifi) return;
      this.state = 'joining-wifi';
      this.joinWifi(wifi);
    }
  }

  private hello(message: Extract<RendezvousMessage, { t: 'hello' }>): void {
    const { session, self } = this.guest;
    if (!message.session || !message.name) return;
    if (message.session !== session || !this.know(message, session)) this.fail('protocol');
    else if (!this.peer || !chooseMaker(this.peer, self)) this.fail('needs-wifi');
    else {
      this.state = 'waiting-approval';
      this.sendBody<'join'>({ t: 'join', name: self.name, have: false });
      this.say(`Asking ${this.name} to let you in…`);
      this.wait(TIMERS.approval);
    }
  }

  private answered(message: RendezvousMessage): void {
    if (message.t === 'decline') {
      this.over('declined', `${this.name} did not let you in.`);
      return;
    }
    const accept = this.openBody('accept', message);
    if (!accept) return;
    const { self } = this.guest;
    const isOwn = accept.maker === 'guest';
    if (isOwn ? !canMakeWifi(self) : !self.canJoinWifi) {
      this.fail('protocol');
      return;
    }
    this.rejoinKey = accept.rejoinKey;
    this.maker = accept.maker;
    this.state = isOwn ? 'making-wifi' : 'waiting-wifi';
    this.say(isOwn ? 'Making a Wi-Fi link…' : `Asking ${this.name}'s phone to make a Wi-Fi link…`);
    this.wait(TIMERS.wifi);
    if (isOwn) this.do({ type: 'startHotspot' });
  }

  protected take(event: Exclude<RendezvousEvent, { type: 'MESSAGE' }>): void {
    const { state } = this;
    if (state === 'making-wifi' && event.type === 'HOTSPOT_READY') {
      if (!this.sendWifi(event)) return;
      this.hasWifi = true;
      this.state = 'waiting-addr';
      this.say(`Waiting for ${this.name} to join the Wi-Fi…`);
      this.wait(TIMERS.wifi + TIMERS.answer);
    } else if (state === 'making-wifi' && event.type === 'HOTSPOT_FAILED') this.fail('hotspot');
    else if (state === 'joining-wifi' && event.type === 'WIFI_JOINED') {
      this.hasWifi = true;
      this.state = 'waiting-addr';
      if (this.connect()) return;
      this.say('Connecting…');
      this.wait(TIMERS.answer);
    } else if (state === 'joining-wifi' && event.type === 'WIFI_FAILED') this.fail('wifi');
    else if (state === 'connecting' && event.type === 'CONNECTED') this.finish();
  }

  /** As soon as both are there: the network, and where the host is in it. */
  private connect(): boolean {
    const { place, hasWifi, rejoinKey } = this;
    if (!place || !hasWifi) return false;
    this.state = 'connecting';
    this.say('Connecting…');
    this.wait(TIMERS.connect);
    this.do({ type: 'connect', addrs: place.addrs, port: place.port, rejoinKey });
    return true;
  }
}
