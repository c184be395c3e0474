import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSessionStore } from '@/accounts/session';
import { bringAudioSession } from '@/audio/onDemand';
import type { QueueEntry } from '@/audio/queue';
import { audioState } from '@/audio/store';
import { createGate } from '@/net/gates';
import { type NowPlaying, type PlayerState, playerState, usePlayerStore } from '@/playback/store';
import { bytesPerSecond } from '@/together/streamBudget';
import type { SharedItem } from '@/together/wire';
import { bringVideoSession } from '@/video/onDemand';
import { bindAudioPort, bindVideoPort } from '../bindPort';
import { mediaKey } from '../picks';
import { hostQueue, sharedAudioItem } from '../sharedQueue';
import type { Time } from '../time';
import { Breaks } from './breaks';
import type { RoomMedia } from './hostRoom';
import type { HostShares } from './hostShares';
import { localRecord } from './sources';

/** When the host's player has nothing for the room for so long, the room is empty. */
const EMPTY_AFTER_MS = 4000;

/** What comes from a provider or an extension, no other device could play. */
function keyOf(now: NowPlaying | null): string | null {
  const isOutside = now?.live || (now?.external && !localRecord(now.item.Id ?? null, null));
  return isOutside ? null : mediaKey(now);
}

type Hears = {
  /** The lock screen or the headphones started or stopped the host's player. */
  outside(step: { action: 'play' | 'pause' }): void;
  /** Another film, other music; null when there is nothing for the room any more. */
  adopted(media: RoomMedia | null): void;
  /** Something else is on its way, or nothing. */
  suspended(): void;
  /** False when somebody has paused the room, also while the player is broken. */
  wantsPlay(): boolean;
};

/** Puts what the host's player plays into its room. */
export class HostMedia {
  /** What the room has of it. */
  private key: string | null = null;
  private media: RoomMedia | null = null;
  private readonly builds = createGate();
  private empties: ReturnType<Time['timers']['setTimeout']> | undefined;
  private unwatch = () => {};
  /** What lay paused in the player as the room opened isn't meant for it. */
  private leftover: string | null = null;
  private readonly breaks: Breaks;

  constructor(
    private readonly shares: HostShares,
    private readonly service: string,
    private readonly time: Time,
    private readonly on: Hears,
  ) {
    this.breaks = new Breaks(time, { tryAgain: () => void this.tryAgain() });
  }

  /** What plays now, for a room that begins with it. */
  async adopt(): Promise<RoomMedia | null> {
    const { now } = playerState();
    const key = keyOf(now);
    this.media = now && key ? await this.build(now) : null;
    this.key = this.media && key;
    return this.media;
  }

  watch(): void {
    const { now, playing } = playerState();
    this.leftover = this.key === null && !playing ? keyOf(now) : null;
    this.unwatch = usePlayerStore.subscribe((state, before) => {
      // Nor is the music that comes back paused once a film is closed.
      if (!before.owner && !state.playing) this.leftover = keyOf(state.now);
      const isNews =
        state.now !== before.now || state.status !== before.status || state.playing !== before.playing;
      if (isNews) this.follow(state);
    });
    this.follow(playerState());
  }

  private follow({ now, owner, status, playing }: PlayerState): void {
    const key = keyOf(now);
    if (key !== this.leftover || playing) this.leftover = null;
    if (this.leftover !== null) return;
    if (key === null) {
      this.suspend();
      // It may be for the room, as soon as it is known.
      if (owner !== null && !now) this.keepFull();
      else this.empties ??= this.time.timers.setTimeout(() => this.empty(), EMPTY_AFTER_MS);
      return;
    }
    this.keepFull();
    if (key === this.key) {
      this.breaks.follow(status);
      return;
    }
    if (now && (status === 'ready' || status === 'buffering')) void this.change(now, key);
    else this.suspend();
  }

  private keepFull(): void {
    this.time.timers.clearTimeout(this.empties);
    this.empties = undefined;
  }

  private empty(): void {
    this.empties = undefined;
    this.on.adopted(null);
  }

  private async change(now: NowPlaying, key: string): Promise<void> {
    this.release();
    this.key = key;
    const build = this.builds.begin();
    const media = await this.build(now);
    if (!this.builds.current(build)) {
      media?.player.dispose();
      media?.queue?.dispose();
      return;
    }
    this.media = media;
    this.on.adopted(media);
  }

  private async tryAgain(): Promise<void> {
    const { kind, player } = this.media ?? {};
    if (kind === 'audio') player?.play();
    else if (kind) (await bringVideoSession()).retry();
    if (!this.on.wantsPlay()) player?.pause();
  }

  private release(): void {
    this.breaks.rest();
    this.builds.cancel();
    this.media?.player.dispose();
    this.media?.queue?.dispose();
    this.media = null;
  }

  private suspend(): void {
    if (this.key === null) return;
    this.release();
    this.key = null;
    this.on.suspended();
  }

  private get leads() {
    return { timers: this.time.timers, endPauses: true, errorHolds: true };
  }

  // What the others are told of it

  private async build({ kind, item, plan }: NowPlaying): Promise<RoomMedia | null> {
    if (kind === 'audio') return this.buildMusic();
    const session = await bringVideoSession();
    const shared = this.sharedVideo(item, plan.mediaSourceId);
    return {
      kind,
      item: shared,
      stream: shared.path ? { service: this.service, path: shared.path } : null,
      queue: null,
      player: bindVideoPort(session, this.on.outside, this.leads),
    };
  }

  private async buildMusic(): Promise<RoomMedia | null> {
    const session = await bringAudioSession();
    const { entries, index } = audioState().queue;
    const current = entries[index];
    if (!current) return null;
    return {
      kind: 'audio',
      item: this.sharedSong(current),
      stream: null,
      queue: hostQueue(session, this.sharedSong),
      player: bindAudioPort(session, this.on.outside, this.leads),
    };
  }

  private sharedSong = ({ item }: QueueEntry): SharedItem =>
    sharedAudioItem(item, {
      path: this.shares.mediaPath(item.Id, item.ServerId),
      art: this.shares.artPath(item.Id, item.AlbumId || undefined),
    });

  private sharedVideo(item: BaseItemDto, mediaSourceId: string): SharedItem {
    const record = localRecord(item.Id ?? null, item.ServerId);
    const saved = record?.item;
    const facts = {
      name: item.Name || saved?.Name || 'Video',
      type: item.Type ?? saved?.Type ?? 'Video',
      seriesName: item.SeriesName ?? saved?.SeriesName ?? null,
      runTimeTicks: item.RunTimeTicks ?? saved?.RunTimeTicks ?? null,
    };
    if (record)
      return {
        ...facts,
        id: record.itemId,
        serverId: record.serverId || null,
        mediaSourceId: record.mediaSourceId,
        container: record.mediaFile.split('.').at(-1) ?? null,
        path: this.shares.mediaPath(record.itemId),
        art: this.shares.artPath(record.itemId),
      };
    return {
      ...facts,
      id: item.Id || 'video',
      serverId: item.ServerId ?? useSessionStore.getState().session?.serverId ?? null,
      mediaSourceId: mediaSourceId || item.MediaSources?.[0]?.Id || null,
      container: null,
      path: null,
      art: null,
    };
  }

  /** Of the film's file, in megabits a second; null where none is shared. */
  get mbps(): number | null {
    const { item, stream } = this.media ?? {};
    const record = stream && item ? localRecord(item.id, item.serverId) : null;
    const pace = record && bytesPerSecond(record.bytesTotal ?? record.bytesDone, item?.runTimeTicks);
    return pace ? (pace * 8) / 1e6 : null;
  }
  get isStreamable(): boolean {
    return !!this.media?.stream;
  }

  /** The player plays on as the host's own. */
  close(): void {
    this.unwatch();
    this.keepFull();
    this.release();
  }
}
