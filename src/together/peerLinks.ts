import type { TogetherNative } from './native';
import type { TimerHandle, Timers } from './timers';
import { decode, decodeLink, encode, encodeLink, type JoinContext, type NearbyMessage } from './wire';

const JOIN_TIMEOUT = 120_000;
/** So long a last word takes to leave. */
export const LAST_WORD_MS = 300;
/** Whoever isn't let in yet is heard no longer than this. */
const LONGEST_KNOCK = 8192;
/** One line says all that there is to say before. */
const MOST_KNOCKS = 20;

export type JoinTarget = { serviceId: string } | { host: string; port: number };
/** `reason`: for the user; may be empty. */
export type PeerDown = { declined: boolean; reason: string; wasUp: boolean };

/** Who decides about the links, and hears what comes over them. */
export interface LinkOwner {
  /** Somebody wants to come in: at once, after an answer by `respond`, or not at all, with the reason. */
  knock(peerId: string, context: JoinContext): 'in' | 'waits' | { refusal: string };
  /** `context` of whoever came in; null when this device was let in. */
  peerUp(peerId: string, context: JoinContext | null): void;
  /** Not told of links that this device closed itself. */
  peerDown(peerId: string, why: PeerDown): void;
  message(peerId: string, message: NearbyMessage, receivedAt: number): void;
}

type Peer = {
  /** "calls": this device asked to come in; "knocks": the other one did, or is about to. */
  state: 'calls' | 'knocks' | 'up';
  context: JoinContext | null;
  limit?: TimerHandle;
  lines?: number;
};

/** Links between devices: first somebody asks to come in, then messages go to and fro. */
export class NearbyLink {
  private readonly peers = new Map<string, Peer>();

  constructor(
    private readonly native: TogetherNative,
    private readonly timers: Timers,
    private readonly owner: LinkOwner,
  ) {
    native.on('onSocketOpen', ({ socketId, inbound }) => this.opened(socketId, inbound));
    native.on('onFrame', ({ socketId, text, receivedAt }) => this.heard(socketId, text, receivedAt));
    native.on('onSocketClosed', ({ socketId, reason }) => {
      const peer = this.forget(socketId);
      if (!peer || (peer.state === 'knocks' && !peer.context)) return;
      owner.peerDown(socketId, { declined: false, reason, wasUp: peer.state === 'up' });
    });
  }

  private forget(peerId: string): Peer | undefined {
    const peer = this.peers.get(peerId);
    this.timers.clearTimeout(peer?.limit);
    this.peers.delete(peerId);
    return peer;
  }

  private isUp = (peerId: string) => this.peers.get(peerId)?.state === 'up';

  // Asking to come in

  join(target: JoinTarget, context: JoinContext): string {
    const { native } = this;
    const peerId =
      'serviceId' in target
        ? native.connect(target.serviceId)
        : native.connectAddress(target.host, target.port);
    const limit = this.timers.setTimeout(() => {
      this.drop(peerId);
      this.owner.peerDown(peerId, { declined: false, reason: 'The host did not answer.', wasUp: false });
    }, JOIN_TIMEOUT);
    this.peers.set(peerId, { state: 'calls', context, limit });
    return peerId;
  }

  private opened(peerId: string, inbound: boolean): void {
    const peer = this.peers.get(peerId);
    if (inbound) this.peers.set(peerId, { state: 'knocks', context: null });
    else if (peer?.state === 'calls' && peer.context)
      this.native.send([peerId], encodeLink({ t: 'join', ctx: peer.context }));
  }

  private heard(peerId: string, text: string, receivedAt: number): void {
    const peer = this.peers.get(peerId);
    if (peer?.state === 'up') {
      const message = decode(text);
      if (message) this.owner.message(peerId, message, receivedAt);
      return;
    }
    if (peer?.state === 'knocks') {
      peer.lines = (peer.lines ?? 0) + 1;
      if (peer.lines > MOST_KNOCKS) {
        this.drop(peerId);
        this.owner.peerDown(peerId, { declined: false, reason: '', wasUp: false });
        return;
      }
    }
    const frame = peer && text.length <= LONGEST_KNOCK ? decodeLink(text) : null;
    if (!frame) return;
    if (peer?.state === 'knocks') {
      if (frame.t === 'join' && !peer.context) this.knocked(peerId, frame.ctx);
    } else if (frame.t === 'accept') {
      this.forget(peerId);
      this.peers.set(peerId, { state: 'up', context: null });
      this.owner.peerUp(peerId, null);
    } else if (frame.t === 'decline') {
      this.drop(peerId);
      this.owner.peerDown(peerId, { declined: true, reason: frame.reason, wasUp: false });
    }
  }

  // Letting in

  private knocked(peerId: string, context: JoinContext): void {
    this.peers.set(peerId, { state: 'knocks', context });
    const answer = this.owner.knock(peerId, context);
    if (answer === 'in') this.accept(peerId);
    else if (answer !== 'waits') this.refuse(peerId, answer.refusal);
  }

  accept(peerId: string): void {
    const peer = this.peers.get(peerId);
    if (peer?.state !== 'knocks' || !peer.context) return;
    this.peers.set(peerId, { ...peer, state: 'up' });
    this.native.send([peerId], encodeLink({ t: 'accept' }));
    this.owner.peerUp(peerId, peer.context);
  }

  refuse(peerId: string, reason: string): void {
    if (this.peers.get(peerId)?.state !== 'knocks') return;
    this.native.send([peerId], encodeLink({ t: 'decline', reason }));
    this.dropSoon(peerId);
  }

  // Messages

  /** To those of them who are in. */
  send(message: NearbyMessage, peerIds: readonly string[] = [...this.peers.keys()]): void {
    const ids = peerIds.filter(this.isUp);
    if (ids.length) this.native.send(ids, encode(message));
  }

  sendPong(peerId: string, ping: number, t0: number, t1: number): void {
    if (this.isUp(peerId)) this.native.sendPong(peerId, ping, t0, t1);
  }

  // The end

  drop(peerId: string): void {
    if (this.forget(peerId)) this.native.close(peerId);
  }

  /** After what was just said to it. It is heard no more. */
  dropSoon(peerId: string): void {
    if (this.forget(peerId)) this.timers.setTimeout(() => this.native.close(peerId), LAST_WORD_MS);
  }

  dropAll(except?: string): void {
    for (const peerId of [...this.peers.keys()]) if (peerId !== except) this.drop(peerId);
  }
}
