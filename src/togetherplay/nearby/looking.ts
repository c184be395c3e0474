import { bleAdvert, type RoomAdvert } from '@/together/advert';
import { inOneLine } from '@/together/clip';
import { type JoinPayload, type ShortJoinCode, shortSession } from '@/together/joinCode';
import type { JoinTarget, PeerDown } from '@/together/peerLinks';
import { IDLE } from '@/together/phase';
import type { FoundHost } from '@/together/records';
import type { RendezvousInfo } from '@/together/rendezvousWire';
import { setTogether, togetherState } from '@/together/store';
import type { TimerHandle } from '@/together/timers';
import { type Common, dispatch, isProven, joinContext, type Role } from './common';
import type { Invitation } from './joined';
import { localRecord } from './sources';

/** A room that isn't heard of for so long has gone. */
const LOST_AFTER_MS = 3000;
/** So long a room is looked for that this device was in. */
const WANTED_FOR_MS = 6000;
const TRIES_AGAIN_MS = 700;
const UNREACHABLE = 'Could not reach the host. Check that both devices are on the same Wi-Fi.';

type Wish = {
  target: JoinTarget;
  hostName: string;
  advert: RoomAdvert | null;
  key?: string;
  salt: string | null;
};
/** A room that this device was in. */
type Wanted = { sessionId: string; key: string; missed(): void };

/** This device looks for rooms, and asks to come into one. */
export class Looking implements Role {
  private asked: (Wish & { peerId: string }) | null = null;
  /** By Bluetooth. */
  private met: string | null = null;
  /** Of a code: the addresses that are still to be tried. */
  private rest: Wish[] = [];
  private wanted: Wanted | null = null;
  private givesUp: TimerHandle | undefined;
  private readonly fades = new Map<string, TimerHandle>();

  constructor(
    private readonly common: Common,
    private readonly letIn: (invitation: Invitation) => void,
  ) {
    const { localNetwork } = togetherState();
    setTogether({
      mode: 'nearby',
      role: 'guest',
      hosts: [],
      phase: IDLE,
      browsingSince: Date.now(),
      localNetwork: localNetwork === 'denied' ? 'denied' : 'unknown',
    });
    dispatch({ type: 'BROWSE' });
    common.native.startBrowsing();
  }

  /** Somebody is being asked. */
  get isAsking(): boolean {
    return togetherState().phase.name === 'requesting' || this.wanted !== null;
  }

  // Rooms

  found(serviceId: string, advert: RoomAdvert): void {
    const { timers } = this.common.time;
    timers.clearTimeout(this.fades.get(serviceId));
    this.fades.delete(serviceId);
    const { hosts } = togetherState();
    const found: FoundHost = { peerId: serviceId, advert, via: 'network' };
    const session = shortSession(advert.sessionId);
    // Over Bluetooth the same room only shows where the network doesn't have it.
    const others = hosts.filter(
      (it) => it.via === 'network' || shortSession(it.advert.sessionId) !== session,
    );
    const isKnown = others.some(({ peerId }) => peerId === serviceId);
    setTogether({
      localNetwork: 'ok',
      hosts: isKnown ? others.map((it) => (it.peerId === serviceId ? found : it)) : [...others, found],
    });
    this.goBack();
  }

  heard(peerId: string, info: RendezvousInfo): void {
    const { hosts } = togetherState();
    const isSame = ({ via, advert }: FoundHost) =>
      via === 'network' && shortSession(advert.sessionId) === info.session;
    if (hosts.some(isSame)) return;
    const found: FoundHost = { peerId, advert: bleAdvert(info), via: 'ble' };
    const isKnown = hosts.some((it) => it.peerId === peerId);
    setTogether({
      hosts: isKnown ? hosts.map((it) => (it.peerId === peerId ? found : it)) : [...hosts, found],
    });
  }

  faded(peerId: string): void {
    setTogether({ hosts: togetherState().hosts.filter((it) => it.peerId !== peerId) });
  }

  lost(serviceId: string): void {
    if (this.fades.has(serviceId)) return;
    const fade = () => {
      this.fades.delete(serviceId);
      setTogether({ hosts: togetherState().hosts.filter(({ peerId }) => peerId !== serviceId) });
    };
    this.fades.set(serviceId, this.common.time.timers.setTimeout(fade, LOST_AFTER_MS));
  }

  /** Goes back to a room as soon as it is found. */
  want(wanted: Wanted): void {
    this.forgetWanted();
    this.wanted = wanted;
    const giveUp = () => {
      if (this.asked) this.givesUp = this.common.time.timers.setTimeout(giveUp, TRIES_AGAIN_MS);
      else if (this.wanted === wanted) {
        this.forgetWanted();
        wanted.missed();
      }
    };
    this.givesUp = this.common.time.timers.setTimeout(giveUp, WANTED_FOR_MS);
    this.goBack();
  }

  private goBack(): void {
    const { wanted } = this;
    if (!wanted || this.asked) return;
    const rooms = togetherState().hosts.filter(
      ({ via, advert: { sessionId } }) => via === 'network' && sessionId === wanted.sessionId,
    );
    const known = rooms.find((it) => isProven(wanted.key, it.peerId, it.advert));
    const { advert, peerId: serviceId = '' } = known ?? rooms[0] ?? {};
    if (!advert) return;
    const { hostName, sessionId } = advert;
    this.ask({ target: { serviceId }, hostName, advert, key: wanted.key, salt: shortSession(sessionId) });
  }

  forgetWanted(): void {
    this.common.time.timers.clearTimeout(this.givesUp);
    this.wanted = null;
  }

  // Asking

  join(peerId: string): void {
    const { advert, via } = togetherState().hosts.find((it) => it.peerId === peerId) ?? {};
    if (!advert || this.asked) return;
    this.forgetWanted();
    if (via === 'ble') {
      this.meet(peerId, advert);
      return;
    }
    const salt = shortSession(advert.sessionId);
    this.ask({ target: { serviceId: peerId }, hostName: advert.hostName, advert, salt });
  }

  /** Without a common network they make one first. */
  private meet(peerId: string, { hostName }: RoomAdvert): void {
    const { air, memberId } = this.common;
    const hostPeerId = `ble:${peerId}`;
    dispatch({ type: 'REQUEST', hostPeerId, hostName });
    setTogether({ notice: null, hostName });
    this.met = peerId;
    air.meetHost(peerId, memberId, {
      connect: (addrs, port, key) => {
        this.met = null;
        dispatch({ type: 'DISCONNECTED', peerId: hostPeerId });
        this.joinAt(addrs, { port, hostName, key, salt: null });
      },
      failed: () => {
        this.met = null;
        dispatch({ type: 'DISCONNECTED', peerId: hostPeerId });
        const { rendezvous } = togetherState();
        setTogether({ notice: rendezvous?.text ?? null, rendezvous: null });
      },
    });
  }

  joinByCode(code: JoinPayload | ShortJoinCode): void {
    const isLink = 'addrs' in code;
    this.joinAt(isLink ? code.addrs : [code.addr], {
      port: code.port,
      hostName: (isLink && code.name) || 'the host',
      key: isLink ? code.key : code.keyPrefix,
      salt: isLink ? code.session : `k:${code.keyPrefix}`,
    });
  }

  joinAt(
    hosts: readonly string[],
    { port, ...rest }: { port: number; hostName: string; key: string; salt: string | null },
  ): void {
    this.giveUp();
    this.rest = hosts.map((host) => ({ ...rest, target: { host, port }, advert: null }));
    const first = this.rest.shift();
    if (first) this.ask(first);
    else setTogether({ notice: UNREACHABLE });
  }

  private ask(wish: Wish): void {
    const { common } = this;
    const { hostName, advert, key, salt } = wish;
    const have = advert !== null && localRecord(advert.itemId, advert.serverId) !== null;
    const peerId = common.link.join(wish.target, joinContext(common, { have, salt, key }));
    this.asked = { ...wish, peerId };
    dispatch({ type: 'REQUEST', hostPeerId: peerId, hostName });
    setTogether({ notice: null, hostName });
  }

  peerUp(peerId: string): void {
    if (this.asked?.peerId !== peerId) return;
    const { target, advert } = this.asked;
    this.asked = null;
    this.forgetWanted();
    dispatch({ type: 'CONNECTED', peerId });
    this.letIn({ hostPeer: peerId, target, advert });
  }

  peerDown(peerId: string, { declined, reason }: PeerDown): void {
    if (this.asked?.peerId !== peerId) return;
    this.asked = null;
    dispatch({ type: 'DISCONNECTED', peerId });
    if (this.wanted && !declined) {
      // The room may just be opening.
      this.common.time.timers.setTimeout(() => this.goBack(), TRIES_AGAIN_MS);
      return;
    }
    const next = declined ? undefined : this.rest.shift();
    if (next) {
      this.ask(next);
      return;
    }
    this.rest = [];
    const { phase } = togetherState();
    const refused = phase.name === 'browsing' ? (phase.notice ?? null) : null;
    const text = reason && (declined ? inOneLine(reason, 200) : `Could not join: ${reason}`);
    setTogether({ notice: text || refused });
  }

  private giveUp(): void {
    this.forgetWanted();
    this.rest = [];
    if (this.met) this.common.air.handle(this.met, { type: 'CANCEL' });
    if (!this.asked) return;
    const { peerId } = this.asked;
    this.asked = null;
    this.common.link.drop(peerId);
    dispatch({ type: 'DISCONNECTED', peerId });
  }

  close(): void {
    const { time, native } = this.common;
    this.forgetWanted();
    for (const timer of this.fades.values()) time.timers.clearTimeout(timer);
    if (this.asked) this.common.link.drop(this.asked.peerId);
    this.asked = null;
    native.stopBrowsing();
  }
}
