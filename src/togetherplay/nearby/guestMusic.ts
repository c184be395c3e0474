import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { ticksToSeconds } from '@/api/ticks';
import type { AudioControls } from '@/audio/controls';
import { queueGate } from '@/playback/groupGates';
import { hand } from '@/playback/player';
import { type Anchor, positionAt } from '@/together/timeline';
import type { TimerHandle } from '@/together/timers';
import type { SharedItem, SharedQueue } from '@/together/wire';
import { fromSharedQueue, waitForGapless } from '../sharedQueue';
import type { Time } from '../time';
import type { Follower } from './follower';
import {
  chooseSource,
  isOnOwnServer,
  type Source,
  serverReachable,
  sharedAddress,
  sharedCover,
} from './sources';

/** A player that is ahead by no more than this needn't go back for the end of a song. */
const NEAR_END_S = 2;
const QUEUE_LOCK = 'The host plays the queue in this session.';

/** The host's queue in the music player of a guest. Each song comes from where this device can have it. */
export class GuestMusic {
  private items = new Map<string, SharedItem>();
  private isReachable = false;
  private gapless: TimerHandle | undefined;
  private movesTo: string | null = null;

  constructor(
    readonly session: AudioControls,
    private queue: SharedQueue,
    private readonly time: Time,
    private readonly follower: () => Follower,
    private readonly base: () => string | null,
  ) {
    this.know(queue);
    queueGate.set(QUEUE_LOCK);
  }

  private know(queue: SharedQueue): void {
    this.queue = queue;
    this.items = new Map(queue.entries.map(({ item }) => [item.id, item]));
  }

  /** To be waited for before anything is asked of it. */
  async prepare(): Promise<void> {
    if ([...this.items.values()].some(isOnOwnServer)) this.isReachable = await serverReachable();
  }

  private streamOf = ({ path }: SharedItem) => sharedAddress(this.base(), path);
  private coverOf = (item: SharedItem) => sharedCover(this.base(), item);
  private sourceOf = (item: SharedItem): Source | null =>
    chooseSource(item, { stream: this.streamOf(item), isReachable: this.isReachable });

  /** Where the room is by now: with the next song no new list comes. */
  private get index(): number {
    const { entries, index } = this.queue;
    const { track } = this.follower();
    const place = entries.findIndex(({ key }) => key === track);
    return place < 0 ? index : place;
  }

  /** What the room plays of it now; this device may have no way to it. */
  get current(): { item: SharedItem; source: Source | null } | null {
    const { item } = this.queue.entries[this.index] ?? {};
    return item ? { item, source: this.sourceOf(item) } : null;
  }

  /** Of all songs together: one that comes from the host makes it his stream. */
  get source(): Source {
    const sources = [...this.items.values()].map(this.sourceOf);
    return sources.includes('stream') ? 'stream' : sources.includes('server') ? 'server' : 'local';
  }

  load(autoplay = false): void {
    const { session } = this;
    const addressOf = ({ Id }: BaseItemDto) => {
      const item = this.items.get(Id ?? '');
      return item && this.sourceOf(item) === 'stream' ? this.streamOf(item) : null;
    };
    hand('audio', () => {
      // A film may have had to make way first, and the queue can be another one by now.
      const { queue, index, source } = this;
      const shared = {
        queue: fromSharedQueue({ ...queue, index }, this.coverOf),
        longForm: queue.longForm,
        addressOf,
        reports: source === 'server',
      };
      return session.loadShared(shared, { seconds: this.follower().position(), autoplay });
    });
  }

  update(queue: SharedQueue): void {
    this.know(queue);
    this.session.updateShared(
      fromSharedQueue(queue, this.coverOf),
      queue.longForm,
      this.follower().anchor?.playing,
    );
    this.follower().report();
  }

  /** The player is at another song than the group. `moved` is told when it has gone there. */
  strayed(groupTrack: string, anchor: Anchor, moved: () => void): void {
    const { session, queue } = this;
    const playerTrack = session.direct.track;
    if (this.movesTo === groupTrack || this.isJustAhead(groupTrack, playerTrack)) return;
    const remaining = session.remaining();
    const wait = waitForGapless({ queue, playerTrack, groupTrack, remaining, rate: anchor.rate });
    if (wait === null) void this.moveTo(groupTrack, anchor, moved);
    else
      this.gapless ??= this.time.timers.setTimeout(() => {
        this.gapless = undefined;
        if (session.direct.track !== groupTrack) void this.moveTo(groupTrack, anchor, moved);
      }, wait);
  }

  private isJustAhead(groupTrack: string, playerTrack: string | null): boolean {
    const { entries } = this.queue;
    const place = entries.findIndex(({ key }) => key === groupTrack);
    const length = ticksToSeconds(entries[place]?.item.runTimeTicks ?? undefined);
    const isNext = place >= 0 && entries[place + 1]?.key === playerTrack;
    return isNext && length > 0 && this.follower().position() > length - NEAR_END_S;
  }

  private async moveTo(track: string, anchor: Anchor, moved: () => void): Promise<void> {
    this.movesTo = track;
    const position = positionAt(anchor, this.follower().clock.now() ?? anchor.hostTime);
    await this.session.moveShared(track, position, anchor.playing).catch(() => {});
    if (this.movesTo !== track) return;
    this.movesTo = null;
    // Who hasn't got there would be found astray again at once, and so on without end.
    if (this.session.direct.track === track) moved();
  }

  /** The music plays on as this device's own. */
  leave(): void {
    this.time.timers.clearTimeout(this.gapless);
    this.movesTo = null;
    queueGate.set(null);
    this.session.leaveShared();
  }
}
