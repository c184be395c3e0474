import type { RoomAdvert } from '@/together/advert';
import { afterHostLoss, retryDelay, shouldRetry } from '@/together/hostLoss';
import { shortSession } from '@/together/joinCode';
import type { JoinTarget } from '@/together/peerLinks';
import type { RendezvousInfo } from '@/together/rendezvousWire';
import type { TimerHandle } from '@/together/timers';
import { syncLog } from '../syncLog';
import { type Common, isProven, joinContext } from './common';
import { compareRooms, HEARS_ALL_MS } from './rivals';

/** From then on a room of an earlier host will do, too, or one that is only in the air. */
const TAKES_ANY_AFTER_MS = 3000;

type Hears = {
  facts(): Omit<Parameters<typeof afterHostLoss>[0], 'elapsed'>;
  /** Whether only the old host can go on with the room. */
  waits(waiting: boolean): void;
  elected(): void;
  gaveUp(): void;
};

/** `hostName`: where it isn't the host that was lost. */
export type Way = { target: JoinTarget; hostName: string | null; failures: number };
type Room = Way & { service: string; epoch: number; isKnown: boolean };

/** A guest's way back to its room: to the old host, or to the member who has taken over. */
export class Reconnect {
  private readonly since: number;
  private attempt = 0;
  private timer: TimerHandle | undefined;
  /** Those of this session that are heard of. */
  private readonly rooms = new Map<string, Room>();
  /** Those in the air whose host wasn't asked yet. */
  private readonly near = new Set<string>();
  /** Runs until others may have been heard of, too. */
  private soon: TimerHandle | undefined;
  private trying: { peerId: string; way: Way } | null = null;

  constructor(
    private readonly common: Common,
    private way: Way,
    private readonly on: Hears,
  ) {
    this.since = common.time.now();
    common.native.startBrowsing();
    void common.air.scan(true);
    this.schedule();
  }

  private schedule(): void {
    const { timers } = this.common.time;
    timers.clearTimeout(this.timer);
    this.timer = timers.setTimeout(() => this.retry(), retryDelay(this.attempt));
  }

  private retry(): void {
    const now = this.common.time.now();
    this.attempt++;
    if (!shouldRetry(this.since, now)) {
      this.stop();
      this.on.gaveUp();
      return;
    }
    const hasNewHost = this.aim();
    const next = hasNewHost ? 'retry' : afterHostLoss({ ...this.on.facts(), elapsed: now - this.since });
    syncLog.event('retry', { attempt: this.attempt, next });
    this.on.waits(next === 'wait-for-host');
    if (next === 'become-host') {
      this.stop();
      this.on.elected();
      return;
    }
    if (next !== 'follow' || this.rooms.size) this.try();
    if (this.isLate && !this.rooms.size) this.meet();
    this.schedule();
  }

  private get isLate(): boolean {
    return this.common.time.now() - this.since >= TAKES_ANY_AFTER_MS;
  }

  /** At the best room that is heard of. True when it has a newer host than the one that was lost. */
  private aim(): boolean {
    const { session } = this.common;
    if (!session) return false;
    const least = this.isLate ? 0 : session.epoch;
    const [best] = [...this.rooms.values()].filter(({ epoch }) => epoch >= least).sort(compareRooms);
    if (best) this.way = best;
    return best !== undefined && best.epoch > session.epoch;
  }

  private try(): void {
    const { common, way } = this;
    const { session, link } = common;
    if (this.trying || !session) return;
    const knock = { have: false, salt: shortSession(session.id), key: session.key };
    this.trying = { way, peerId: link.join(way.target, joinContext(common, knock)) };
  }

  found(serviceId: string, advert: RoomAdvert): void {
    const { sessionId, epoch = 0, hostName } = advert;
    const { session } = this.common;
    if (!session || sessionId !== session.id) return;
    const { failures = 0 } = this.rooms.get(serviceId) ?? {};
    const way = { target: { serviceId }, hostName, failures };
    const isKnown = isProven(session.key, serviceId, advert);
    this.rooms.set(serviceId, { ...way, service: serviceId, epoch, isKnown });
    const { timers } = this.common.time;
    this.soon ??= timers.setTimeout(() => {
      this.soon = undefined;
      this.aim();
      this.try();
    }, HEARS_ALL_MS);
  }
  lost(serviceId: string): void {
    this.rooms.delete(serviceId);
  }

  heard(peerId: string, info: RendezvousInfo): void {
    const { session } = this.common;
    if (session && info.session === shortSession(session.id)) this.near.add(peerId);
  }

  /** The host may have no network any more but the air. There his user is asked, whoever comes. */
  private meet(): void {
    const { air, memberId } = this.common;
    for (const peerId of this.near)
      air.meetHost(peerId, memberId, {
        connect: ([host], port) => {
          if (!host) return;
          this.way = { target: { host, port }, hostName: null, failures: 0 };
          this.try();
        },
        failed() {},
      });
    this.near.clear();
  }

  /** False when that wasn't the way that was tried. */
  failed(peerId: string): boolean {
    if (peerId !== this.trying?.peerId) return false;
    this.trying.way.failures++;
    this.trying = null;
    this.aim();
    if (!this.way.failures) this.try();
    return true;
  }

  /** By which way this device is back. */
  cameIn(peerId: string): Way {
    const way = this.trying?.way ?? this.way;
    this.stop(peerId);
    return way;
  }

  stop(cameIn?: string): void {
    const { time, link, native, air } = this.common;
    time.timers.clearTimeout(this.timer);
    time.timers.clearTimeout(this.soon);
    if (this.trying && this.trying.peerId !== cameIn) link.drop(this.trying.peerId);
    this.trying = null;
    native.stopBrowsing();
    air.stopScan();
  }
}
