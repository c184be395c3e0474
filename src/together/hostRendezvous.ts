import { chooseMaker, Rendezvous, type RendezvousEvent, type RendezvousOptions, TIMERS } from './rendezvous';
import { type RendezvousMessage, readBody } from './rendezvousWire';

type State =
  | 'waiting-hello'
  | 'waiting-join'
  | 'approving'
  | 'making-wifi'
  | 'waiting-wifi'
  | 'joining-wifi'
  | 'sharing-addr'
  | 'waiting-guest';

type HostOptions = RendezvousOptions & {
  /** The session's short id. */
  session: string;
  /** Lets the guest in over the new network, without asking again. */
  rejoinKey: string;
};

/** The host's side. */
export class HostRendezvous extends Rendezvous<State> {
  constructor(private readonly host: HostOptions) {
    super(host, 'waiting-hello');
  }

  protected get name(): string {
    return this.peer?.name || 'the guest';
  }
  protected get needsNoAir(): boolean {
    return this.state === 'waiting-guest';
  }

  protected begin(): void {
    this.wait(TIMERS.answer);
  }

  protected hear(message: RendezvousMessage): void {
    if (this.state === 'waiting-hello' && message.t === 'hello') this.hello(message);
    else if (this.state === 'waiting-join') {
      const join = this.openBody('join', message);
      if (!join || !this.peer) return;
      if (join.name) this.peer = { ...this.peer, name: join.name };
      this.state = 'approving';
      this.wait(TIMERS.approval);
      this.do({ type: 'askApproval', name: this.peer.name, have: join.have });
    } else if (this.state === 'waiting-wifi') {
      const wifi = this.openBody('wifi', message);
      if (!wifi) return;
      this.state = 'joining-wifi';
      this.joinWifi(wifi);
    }
  }

  private hello(message: Extract<RendezvousMessage, { t: 'hello' }>): void {
    const { session, self } = this.host;
    if (message.name === undefined) return;
    if (!this.know(message, session)) {
      this.fail('protocol');
      return;
    }
    this.greet({ session });
    this.maker = this.peer && chooseMaker(self, this.peer);
    if (!this.maker) {
      this.fail('needs-wifi');
      return;
    }
    this.state = 'waiting-join';
    this.wait(TIMERS.answer);
  }

  protected take(event: Exclude<RendezvousEvent, { type: 'MESSAGE' }>): void {
    const { state } = this;
    if (state === 'approving' && event.type === 'APPROVE') this.approve();
    else if (state === 'approving' && event.type === 'DECLINE') {
      this.send({ t: 'decline', reason: 'declined' });
      this.over('declined', `You did not let ${this.name} in.`);
    } else if (state === 'making-wifi' && event.type === 'HOTSPOT_READY') {
      if (this.sendWifi(event)) this.shareAddresses();
    } else if (state === 'making-wifi' && event.type === 'HOTSPOT_FAILED') this.fail('hotspot');
    else if (state === 'joining-wifi' && event.type === 'WIFI_JOINED') this.shareAddresses();
    else if (state === 'joining-wifi' && event.type === 'WIFI_FAILED') this.fail('wifi');
    else if (state === 'sharing-addr' && event.type === 'ADDRESSES') {
      const body = readBody('addr', { t: 'addr', addrs: event.addrs, port: event.port });
      if (!body) {
        this.fail('setup');
        return;
      }
      this.state = 'waiting-guest';
      this.sendBody<'addr'>(body);
      this.say('Connecting…');
      // A guest that makes the network itself is in it already.
      this.wait((this.maker === 'host' ? TIMERS.wifi : TIMERS.answer) + TIMERS.connect);
    } else if (state === 'waiting-guest' && event.type === 'CONNECTED') this.finish();
  }

  private approve(): void {
    const { maker } = this;
    if (!maker) return;
    this.sendBody<'accept'>({ t: 'accept', rejoinKey: this.host.rejoinKey, maker });
    if (maker === 'host') {
      this.state = 'making-wifi';
      this.say('Making a Wi-Fi link…');
      this.wait(TIMERS.wifi);
      this.do({ type: 'startHotspot' });
    } else {
      this.state = 'waiting-wifi';
      this.say(`Asking ${this.name}'s phone to make a Wi-Fi link…`);
      this.wait(TIMERS.wifi + TIMERS.answer);
    }
  }

  private shareAddresses(): void {
    this.state = 'sharing-addr';
    this.wait(TIMERS.answer);
    this.do({ type: 'needAddresses' });
  }
}
