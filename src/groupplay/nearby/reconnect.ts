import type { RoomAdvert } from '@/together/advert';
import { clip } from '@/together/clip';
import { type AfterLoss, afterHostLoss, retryDelay, shouldRetry } from '@/together/hostLoss';
import { shortSession } from '@/together/joinCode';
import { LONGEST_NAME } from '@/together/joinGate';
import type { JoinTarget } from '@/together/peerLinks';
import type { RendezvousInfo } from '@/together/rendezvousWire';
import type { TimerHandle } from '@/together/timers';
import { syncLog } from '../syncLog';
import { type Common, joinContext } from './common';

type Hears = {
  facts(): Omit<Parameters<typeof afterHostLoss>[0], 'elapsed'>;
  /** Whether only the old host can go on with the room. */
  waits(waiting: boolean): void;
  elected(): void;
  gaveUp(): void;
};

/** A guest's way back to its room: to the old host, or to the member who has taken over. */
export class Reconnect {
  private readonly since: number;
  private attempt = 0;
  private timer: TimerHandle | undefined;
  private trying: string | null = null;
  private isNewHost = false;
  /** Of whoever has the room now. */
  hostName: string | null = null;

  constructor(
    private readonly common: Common,
    /** Where the host was last. */
    public target: JoinTarget,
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
    const next: AfterLoss = this.isNewHost
      ? 'retry'
      : afterHostLoss({ ...this.on.facts(), elapsed: now - this.since });
    syncLog.event('retry', { attempt: this.attempt, next });
    this.on.waits(next === 'wait-for-host');
    if (next === 'become-host') {
      this.stop();
      this.on.elected();
      return;
    }
    if (next !== 'follow') this.try();
    this.schedule();
  }

  private try(): void {
    const { common } = this;
    const { session, link } = common;
    if (this.trying || !session) return;
    const knock = { have: false, salt: shortSession(session.id), key: session.key };
    this.trying = link.join(this.target, joinContext(common, knock));
  }

  found(serviceId: string, { sessionId, epoch = 0, hostName }: RoomAdvert): void {
    const { session } = this.common;
    if (!session || sessionId !== session.id || epoch < session.epoch) return;
    this.isNewHost = epoch > session.epoch;
    this.target = { serviceId };
    this.hostName = clip(hostName, LONGEST_NAME);
    this.try();
  }

  /** The host may have no network any more but the air. */
  heard(peerId: string, info: RendezvousInfo): void {
    const { session, air, memberId } = this.common;
    if (!session || this.trying || info.session !== shortSession(session.id)) return;
    air.meetHost(peerId, memberId, {
      connect: ([host], port) => {
        if (!host) return;
        this.target = { host, port };
        this.try();
      },
      failed() {},
    });
  }

  /** False when that wasn't the way that was tried. */
  failed(peerId: string): boolean {
    if (peerId !== this.trying) return false;
    this.trying = null;
    return true;
  }

  /** `cameIn`: the way that led back. */
  stop(cameIn?: string): void {
    const { time, link, native, air } = this.common;
    time.timers.clearTimeout(this.timer);
    if (this.trying && this.trying !== cameIn) link.drop(this.trying);
    this.trying = null;
    native.stopBrowsing();
    air.stopScan();
  }
}
