import type { RoomAdvert } from '@/together/advert';
import { shortSession } from '@/together/joinCode';
import type { TimerHandle } from '@/together/timers';
import { type Common, isProven, joinContext } from './common';
import type { Invitation } from './joined';

const LOOKS_EVERY_MS = 15_000;
const ANSWERS_WITHIN_MS = 6000;
/** By then all rooms have been heard of that there are. */
export const HEARS_ALL_MS = 1500;

/** `isKnown`: its host was in the session before. */
type Room = { service: string; epoch: number; isKnown: boolean; failures: number };

/** Of several rooms of one session first the one that stays: with the newest host, or the first by name. */
export const compareRooms = (a: Room, b: Room): number =>
  Number(b.isKnown) - Number(a.isKnown) ||
  a.failures - b.failures ||
  b.epoch - a.epoch ||
  (a.service < b.service ? -1 : 1);

/** When a host gives way to another one, in milliseconds. Who is alone does it first. */
function givesWayAfter(isAlone: boolean, isOtherFirst: boolean): number | null {
  if (isAlone) return isOtherFirst ? HEARS_ALL_MS : 6000;
  // A room that has ended is no longer heard of by then.
  return isOtherFirst ? 30_000 : null;
}

type Rival = Room & { advert: RoomAdvert; timer?: TimerHandle };

/**
 * Other hosts of the same session: after a network was torn each part has one. When it is whole again, one of two gives way
 * to the other, and his guests follow by themselves. His room stays open until he is let in there.
 */
export class Rivals {
  private looks: TimerHandle | undefined;
  private isAlone = true;
  private readonly rivals = new Map<string, Rival>();
  private asked: { peerId: string; rival: Rival; limit: TimerHandle } | null = null;

  constructor(
    private readonly common: Common,
    private readonly ownService: string,
    private readonly letIn: (invitation: Invitation & { advert: RoomAdvert }) => void,
  ) {}

  /** This host is on its way into another room. */
  get isLeaving(): boolean {
    return this.asked !== null;
  }

  look(mayHaveSome: boolean, isAlone: boolean): void {
    const { native, time } = this.common;
    if (mayHaveSome !== (this.looks !== undefined)) {
      time.timers.clearInterval(this.looks);
      this.looks = mayHaveSome ? time.timers.setInterval(native.startBrowsing, LOOKS_EVERY_MS) : undefined;
      if (mayHaveSome) native.startBrowsing();
      else this.stop();
    }
    if (isAlone === this.isAlone) return;
    this.isAlone = isAlone;
    this.schedule();
  }

  private stop(): void {
    this.common.native.stopBrowsing();
    for (const service of [...this.rivals.keys()]) this.lost(service);
    if (this.asked) this.common.link.drop(this.asked.peerId);
    this.answered();
  }

  found(service: string, advert: RoomAdvert): void {
    const isRival = advert.sessionId === this.common.session?.id && service !== this.ownService;
    if (!isRival || this.looks === undefined) return;
    const known = this.rivals.get(service);
    if (known) {
      known.advert = advert;
      return;
    }
    const isKnown = isProven(this.common.session?.key, service, advert);
    const rival = { service, epoch: advert.epoch ?? 0, isKnown, failures: 0, advert };
    this.rivals.set(service, rival);
    this.schedule([rival]);
  }

  lost(service: string): void {
    this.common.time.timers.clearTimeout(this.rivals.get(service)?.timer);
    this.rivals.delete(service);
  }

  private schedule(rivals: Iterable<Rival> = this.rivals.values()): void {
    const { session, time } = this.common;
    for (const rival of rivals) {
      const { failures, isKnown } = rival;
      const own = { service: this.ownService, epoch: session?.epoch ?? 0, isKnown, failures };
      // A stranger must not get the members of a running room, nor its key.
      const mayFollow = isKnown || (this.isAlone && rival.epoch > own.epoch);
      const wait = mayFollow ? givesWayAfter(this.isAlone, compareRooms(rival, own) < 0) : null;
      time.timers.clearTimeout(rival.timer);
      rival.timer =
        wait === null
          ? undefined
          : time.timers.setTimeout(() => this.ask(), wait + failures * LOOKS_EVERY_MS);
    }
  }

  // Asking to come in

  private ask(): void {
    const { session, link, time } = this.common;
    const [rival] = [...this.rivals.values()].filter(({ timer }) => timer).sort(compareRooms);
    if (this.asked || !session || !rival) return;
    const knock = { have: false, salt: shortSession(session.id), key: session.key };
    const peerId = link.join({ serviceId: rival.service }, joinContext(this.common, knock));
    const limit = time.timers.setTimeout(() => {
      link.drop(peerId);
      this.refused(peerId);
    }, ANSWERS_WITHIN_MS);
    this.asked = { peerId, rival, limit };
  }

  private answered(): void {
    this.common.time.timers.clearTimeout(this.asked?.limit);
    this.asked = null;
  }

  cameIn(peerId: string): void {
    if (peerId !== this.asked?.peerId) return;
    const { service: serviceId, advert } = this.asked.rival;
    this.answered();
    this.letIn({ hostPeer: peerId, target: { serviceId }, advert });
  }

  refused(peerId: string): void {
    if (peerId !== this.asked?.peerId) return;
    this.asked.rival.failures++;
    this.answered();
    this.schedule();
  }
}
