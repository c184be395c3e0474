import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { sameServerId } from '@/accounts/addresses';
import { describeError } from '@/accounts/errors';
import { askGroup, itemsByIds } from '@/api/syncPlay';
import { secondsToTicks } from '@/api/ticks';
import { toast } from '@/ui/toast';
import type { NewQueue } from './newQueue';
import { isGroupIdle } from './shownGroup';
import type { Standing } from './standing';

/** By then the group has what was picked; the same list later is another member's. */
const OWN_PICK_MS = 5000;
const ANSWERED_WITHIN_MS = 3000;

const idsOf = (items: readonly BaseItemDto[]) => items.flatMap(({ Id }) => Id ?? []);

/** Keeps those that pass, and the pick at its place among them. */
function only({ items, index, startTicks }: NewQueue, passes: (item: BaseItemDto) => boolean): NewQueue {
  const kept = items.filter(passes);
  const before = items.slice(0, index).filter(passes).length;
  const isPickKept = items[index] !== undefined && passes(items[index]);
  return {
    items: kept,
    index: Math.min(before, Math.max(0, kept.length - 1)),
    startTicks: isPickKept ? startTicks : 0,
  };
}

/** Gives the group another list. */
export class GroupPicks {
  private pickedAt = Number.NEGATIVE_INFINITY;
  /** What this device has picked; null where the server takes along what plays here. */
  private pick: string | null = null;
  private heard = 0;

  constructor(private readonly at: Standing) {}

  /** `isNew`: somebody has picked something else. */
  listCame(isNew: boolean): void {
    this.heard++;
    if (!isNew) return;
    const { time, target } = this.at;
    const isOwn = this.pick === null || this.pick === String(target?.entries.map(({ itemId }) => itemId));
    this.at.isPicker = isOwn && time.now() - this.pickedAt < OWN_PICK_MS;
  }

  picked(): void {
    this.pickedAt = this.at.time.now();
  }

  /** What the group plays, as a list to be sent. */
  present(): NewQueue | null {
    const { target, place } = this.at;
    if (!target || isGroupIdle()) return null;
    return {
      items: target.entries.map(({ itemId }) => ({ Id: itemId })),
      index: target.entryIndex,
      startTicks: secondsToTicks(place.reached() ?? target.startSeconds),
    };
  }

  /** False when there was nothing to send. */
  async send(queue: NewQueue): Promise<boolean> {
    const { line } = this.at;
    if (!queue.items.length) {
      toast('Nothing to play here yet.');
      return false;
    }
    const own = only(queue, ({ ServerId }) => !ServerId || sameServerId(ServerId, line.serverId));
    if (!own.items.length) {
      toast("This is not on the group's server.");
      return false;
    }
    this.picked();
    const { heard } = this;
    const before = this.present();
    try {
      await this.ask(own);
    } catch (failure) {
      if (describeError(failure).status !== 500) throw failure;
      await this.askForKnown(own);
    }
    // A list that somebody may not see is refused without a word.
    this.at.hearOut(ANSWERED_WITHIN_MS, () => {
      if (this.heard !== heard) return;
      toast('The group cannot play this. Someone in it may not see it.');
      // A group that was waiting has dropped what it played for that.
      if (before && isGroupIdle()) void this.ask(before).catch(() => {});
    });
    return true;
  }

  private ask({ items, index, startTicks }: NewQueue): Promise<void> {
    const PlayingQueue = idsOf(items);
    this.pick = String(PlayingQueue);
    return askGroup(this.at.line.api, 'SetNewQueue', {
      PlayingQueue,
      PlayingItemPosition: index,
      StartPositionTicks: startTicks,
    });
  }

  /** An id that the server doesn't know leaves the group waiting for a list, or for a jump. */
  private async askForKnown(queue: NewQueue): Promise<void> {
    const { line, place } = this.at;
    const known = await itemsByIds(line.api, line.userId, idsOf(queue.items)).then(idsOf, (): string[] => []);
    const rest = only(queue, ({ Id }) => known.includes(Id ?? ''));
    if (rest.items.length) await this.ask(rest);
    else {
      await askGroup(line.api, 'Seek', { PositionTicks: secondsToTicks(place.reached() ?? 0) });
      toast("This is not on the group's server.");
    }
  }
}
