import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { errorText } from '@/accounts/errors';
import { getItem } from '@/api/browse';
import { isAudioItem } from '@/api/itemTypes';
import { secondsToTicks } from '@/api/ticks';
import { bringAudioSession } from '@/audio/onDemand';
import { createGate } from '@/net/gates';
import { playHere } from '@/playback/player';
import { type NowPlaying, playerState, usePlayerStore } from '@/playback/store';
import type { SyncPlayQueueTarget } from '@/together/serverGroups';
import { togetherState } from '@/together/store';
import { toastWarning } from '@/ui/toast';
import { bringVideoSession } from '@/video/onDemand';
import { bindAudioPort, bindVideoPort, type OutsideStep } from '../bindPort';
import type { PlayerPort } from '../playerPort';
import { whenPlayerReady } from '../playerReady';
import type { Time } from '../time';
import { GroupMusic } from './groupMusic';
import type { Account } from './newQueue';
import { showTitle } from './shownGroup';

const READY_WITHIN_MS = 30_000;
const FOLLOWS_WITHIN_MS = 2500;
const LOOK_AGAIN_MS = 50;
const NO_FILM = 'The group item could not be played here.';
const NO_MUSIC = 'The group queue could not be played here.';

/** Hears what becomes of the group's title on this device. */
export type PlayerListener = {
  /** It begins to load. */
  loading(): void;
  bound(port: PlayerPort): void;
  /** It stands where the group wants it. */
  ready(): void;
  buffering(buffering: boolean): void;
  /** The lock screen or the headphones started or stopped it. */
  outside(step: OutsideStep): void;
  /** The music player has begun with an entry. */
  reached(key: string): void;
  ended(): void;
  /** Its player was closed, or it can't play here. */
  gone(isClosed: boolean): void;
  /** Something plays here, though the group has no player. */
  appeared(item: BaseItemDto): void;
};

/** `isAwaited`: the group goes on when everyone is there. */
type Wish = { isAwaited?: boolean; startSeconds?: number };

/** Brings what a group plays to the player of this device. */
export class GroupPlayer {
  port: PlayerPort | null = null;
  private music: GroupMusic | null = null;
  /** Each load takes a number. What an older one still waits for has no effect any more. */
  private readonly loads = createGate();
  private readonly waits = createGate();
  private loading: string | null = null;
  private readonly unsubscribe: () => void;

  constructor(
    private readonly account: Account,
    private readonly time: Time,
    private readonly on: PlayerListener,
  ) {
    this.unsubscribe = usePlayerStore.subscribe(({ now, status }, before) => {
      if (this.loading) return;
      const isGone = (!now && before.now) || (status === 'error' && before.status !== 'error');
      if (this.port && isGone) this.letGo(!now);
      else if (this.port && status === 'ended' && before.status !== 'ended') this.on.ended();
      else if (!this.port && now && status === 'ready' && before.status !== 'ready')
        this.on.appeared(now.item);
    });
  }

  get isMusic(): boolean {
    return this.music !== null;
  }

  /** The group's list has changed, or what plays of it. */
  async follow(target: SyncPlayQueueTarget, { isAwaited = true, startSeconds }: Wish = {}): Promise<void> {
    if (this.loading === target.playlistItemId) return;
    const load = this.loads.begin();
    const isCurrent = () => this.loads.current(load);
    const isHere = this.plays(target);
    this.loading = isHere ? null : target.playlistItemId;
    if (isHere) this.seeThatItPlays(target, isCurrent);
    try {
      if (isHere) await this.music?.update(target, isCurrent);
      else {
        this.port?.dispose();
        this.port = null;
        this.on.loading();
        await this.load(target, startSeconds ?? target.startSeconds, isCurrent);
      }
      if (isCurrent() && (isAwaited || !isHere)) await this.settle();
    } catch (failure) {
      if (!isCurrent()) return;
      this.loading = null;
      toastWarning(errorText(failure));
      this.letGo(false);
    }
  }

  /** For who closed the player: only what the others go on with. */
  async show({ itemId }: SyncPlayQueueTarget): Promise<void> {
    const load = this.loads.begin();
    if (togetherState().item?.id === itemId) return;
    const { api, userId } = this.account;
    const item = await getItem(api, userId, itemId).catch(() => null);
    if (item && this.loads.current(load)) showTitle(item);
  }

  /** A song that was to follow by itself doesn't when somebody pauses in that moment. */
  private seeThatItPlays(target: SyncPlayQueueTarget, isCurrent: () => boolean): void {
    if (!this.music || this.music.plays(target)) return;
    this.time.timers.setTimeout(() => {
      if (isCurrent() && this.music?.plays(target) === false) void this.follow(target);
    }, FOLLOWS_WITHIN_MS);
  }

  private plays(target: SyncPlayQueueTarget): boolean {
    const { now, status } = playerState();
    if (!this.port || status === 'error' || status === 'ended') return false;
    if (this.music) return this.music.plays(target) || this.music.comesTo(target);
    return now?.item.Id === target.itemId;
  }

  /** After a jump, too: the group waits until everyone stands there. */
  async settle(): Promise<void> {
    if (!this.port || this.loading) return;
    const wait = this.waits.begin();
    // At its end a player loads no more, and can start again at once.
    if (playerState().status !== 'ended') await this.isReady();
    if (!this.waits.current(wait) || this.loading || !this.port) return;
    // One that loads for longer tells by itself when it has. Until that shows nothing is said: the others would start.
    if (this.port.isBuffering()) return;
    if (playerState().status !== 'buffering') this.on.ready();
    else this.time.timers.setTimeout(() => this.waits.current(wait) && void this.settle(), LOOK_AGAIN_MS);
  }

  private isReady(after?: NowPlaying | null): Promise<boolean> {
    return whenPlayerReady(READY_WITHIN_MS, { after, timers: this.time.timers });
  }

  private async load(target: SyncPlayQueueTarget, seconds: number, isCurrent: () => boolean): Promise<void> {
    const { api, userId } = this.account;
    if (this.music?.move(target, seconds)) await this.untilReady(NO_MUSIC);
    else {
      const item = await getItem(api, userId, target.itemId);
      if (!isCurrent()) return;
      if (isAudioItem(item)) await this.loadMusic(target, seconds, isCurrent);
      else await this.loadFilm(item, seconds);
    }
    if (isCurrent()) await this.bind(isCurrent);
  }

  private async untilReady(failure: string, after?: NowPlaying | null): Promise<void> {
    if (!(await this.isReady(after))) throw new Error(failure);
  }

  private async loadMusic(
    target: SyncPlayQueueTarget,
    seconds: number,
    isCurrent: () => boolean,
  ): Promise<void> {
    const session = await bringAudioSession();
    if (!isCurrent()) return;
    this.music ??= new GroupMusic(this.account, session, (key) => this.on.reached(key));
    const { now } = playerState();
    await this.music.load(target, seconds, isCurrent);
    if (isCurrent()) await this.untilReady(NO_MUSIC, now);
  }

  private async loadFilm(item: BaseItemDto, seconds: number): Promise<void> {
    this.leaveMusic();
    showTitle(item);
    const { now, status } = playerState();
    // What plays here already only has to wait for the others.
    if (now?.kind === 'video' && now.item.Id === item.Id && status === 'ready') return;
    playHere({ item, startPositionTicks: secondsToTicks(seconds), autoplay: false });
    await this.untilReady(NO_FILM, now);
  }

  private async bind(isCurrent: () => boolean): Promise<void> {
    const options = { timers: this.time.timers };
    const outside = (step: OutsideStep) => this.on.outside(step);
    const { music } = this;
    const video = music ? null : await bringVideoSession();
    if (!isCurrent()) return;
    this.loading = null;
    this.port?.dispose();
    this.port = video
      ? bindVideoPort(video, outside, options)
      : music && bindAudioPort(music.session, outside, options);
    if (!this.port) return;
    this.port.onBuffering((isBuffering) => this.on.buffering(isBuffering));
    this.on.bound(this.port);
  }

  private leaveMusic(): void {
    this.music?.leave();
    this.music = null;
  }

  /** What plays goes on as this device's own. */
  release(): void {
    this.loads.cancel();
    this.waits.cancel();
    this.loading = null;
    this.port?.dispose();
    this.port = null;
    this.leaveMusic();
  }

  private letGo(isClosed: boolean): void {
    this.release();
    this.on.gone(isClosed);
  }

  close(): void {
    this.unsubscribe();
    this.release();
  }
}
