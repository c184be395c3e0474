import type { RoomAdvert } from '@/together/advert';
import type { TimerHandle } from '@/together/timers';
import type { Common } from './common';

const LOOKS_EVERY_MS = 15_000;
/** An older host that is alone, too, gives way before that. */
const GIVES_WAY_AFTER_MS = 6000;

/**
 * Other hosts of the same session. A host whose members are all away may be the one who walked away: then they have another
 * one, or the room goes on where it was.
 */
export class Rivals {
  private looks: TimerHandle | undefined;
  private readonly older = new Map<string, TimerHandle>();

  constructor(
    private readonly common: Common,
    private readonly ownService: string,
    private readonly giveWayTo: (serviceId: string, advert: RoomAdvert) => void,
  ) {}

  look(isAlone: boolean): void {
    const { native, time } = this.common;
    if (isAlone === (this.looks !== undefined)) return;
    time.timers.clearInterval(this.looks);
    this.looks = isAlone ? time.timers.setInterval(native.startBrowsing, LOOKS_EVERY_MS) : undefined;
    if (isAlone) native.startBrowsing();
    else {
      native.stopBrowsing();
      for (const serviceId of [...this.older.keys()]) this.lost(serviceId);
    }
  }

  found(serviceId: string, advert: RoomAdvert): void {
    const { session, time } = this.common;
    const isRival = advert.sessionId === session?.id && serviceId !== this.ownService;
    if (!session || !isRival || this.looks === undefined) return;
    const { epoch = 0 } = advert;
    this.lost(serviceId);
    if (epoch > session.epoch) this.giveWayTo(serviceId, advert);
    // Of two that took over at the same time one stays.
    else if (epoch < session.epoch || serviceId < this.ownService)
      this.older.set(
        serviceId,
        time.timers.setTimeout(() => this.giveWayTo(serviceId, advert), GIVES_WAY_AFTER_MS),
      );
  }

  lost(serviceId: string): void {
    this.common.time.timers.clearTimeout(this.older.get(serviceId));
    this.older.delete(serviceId);
  }
}
