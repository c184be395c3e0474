import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { errorText } from '@/accounts/errors';
import { createGate } from '@/net/gates';
import { controlGate, type GroupRouter, playRouter } from '@/playback/groupGates';
import type { PlayRequest } from '@/playback/players';
import { playerState } from '@/playback/store';
import { commandEffect, type GroupCommand, type PlayQueueUpdate, queueTarget } from '@/together/serverGroups';
import { toastWarning } from '@/ui/toast';
import { bringVideoSession } from '@/video/onDemand';
import { stayAwake } from '../awake';
import type { OutsideStep } from '../bindPort';
import type { PlayerPort } from '../playerPort';
import { syncLog } from '../syncLog';
import type { Time } from '../time';
import type { Arrival } from './entrance';
import { GroupPicks } from './groupPicks';
import { GroupPlayer, type PlayerListener } from './groupPlayer';
import { type NewQueue, queueOfRequest } from './newQueue';
import { NextSong } from './nextSong';
import { GroupReports } from './reports';
import { isGroupIdle, ShownGroup } from './shownGroup';
import { type Line, Standing } from './standing';
import { GroupSteps } from './steps';

/** So long a player takes to say that it loads after a jump. */
const JUMP_SETTLES_MS = 450;
/** Changes of the list that the group doesn't wait for. */
const EDITS: readonly unknown[] = [
  'ShuffleMode',
  'RepeatMode',
  'Queue',
  'QueueNext',
  'MoveItem',
  'RemoveItems',
];

/** This device in a group: its player follows the group, and what is pressed here goes there. */
export class GroupMember implements PlayerListener, GroupRouter {
  private readonly at: Standing;
  private readonly player: GroupPlayer;
  private readonly reports: GroupReports;
  private readonly picks: GroupPicks;
  readonly steps: GroupSteps;
  private readonly songs: NextSong;
  readonly shown: ShownGroup;
  private readonly wishes = createGate();
  /** The player was closed here, and finds its way back while the others go on. */
  private comesBack = false;
  /** It stays closed until somebody picks something else. */
  private isClosed = false;
  private isToldAgain = false;
  /** What the server made a list of by itself, until the one that this device brings is on its way. */
  private early: PlayQueueUpdate | null = null;

  /** A list of this device's own is on its way. */
  private brings: boolean;

  constructor(
    line: Line,
    readonly groupId: string,
    time: Time,
    { isOwn, brings }: Arrival = { isOwn: false, brings: false },
  ) {
    this.brings = brings;
    this.at = new Standing(line, groupId, time);
    this.player = new GroupPlayer(line, time, this);
    const port = () => this.player.port;
    this.shown = new ShownGroup(this.at);
    this.picks = new GroupPicks(this.at);
    // The server has taken what plays here along.
    if (isOwn) this.picks.picked();
    this.steps = new GroupSteps(this.at, port);
    this.songs = new NextSong(this.at, port, () => this.steps.next());
    const position = () => {
      const { target, place } = this.at;
      const track = port()?.track?.() ?? target?.playlistItemId;
      // It comes to the group's song by itself.
      if (target && track !== target.playlistItemId) return target.startSeconds;
      return place.toldAs(port()?.position() ?? playerState().position);
    };
    this.reports = new GroupReports(this.at, position, () => void this.shown.refresh());
    playRouter.set(this);
    // The others would wait for it.
    stayAwake(true, () => this.reports.ignore(true));
    syncLog.start('guest');
    this.at.place.start();
  }

  // What the player does

  loading(): void {
    this.isClosed = false;
    this.at.place.follower.detach();
    this.takeControls();
    if (this.comesBack) return;
    void this.reports.ignore(false);
    this.reports.buffering();
  }

  bound(port: PlayerPort): void {
    this.at.place.follower.attach(port);
    this.takeControls();
  }

  private takeControls(): void {
    controlGate.set((action) => {
      void this.steps.control(action);
      return true;
    });
    this.steps.showPlaying();
  }

  ready(): void {
    this.comesBack = false;
    void this.reports.ignore(false);
    this.reports.ready();
  }

  buffering(isBuffering: boolean): void {
    if (!isBuffering) {
      this.ready();
      return;
    }
    this.reports.buffering();
    // It starts again with the others, not a moment before.
    this.player.port?.pause();
  }

  outside(step: OutsideStep): void {
    this.steps.outside(step);
  }
  reached(key: string): void {
    this.songs.reached(key);
  }
  ended(): void {
    this.steps.ended();
  }

  gone(isClosed: boolean): void {
    this.isClosed = isClosed;
    this.comesBack = false;
    this.letGo();
    void this.reports.ignore(true);
  }

  appeared({ Id }: BaseItemDto): void {
    if (Id === this.at.target?.itemId) this.comeBack();
  }

  private letGo(): void {
    this.at.place.follower.detach();
    controlGate.set(null);
  }

  private comeBack(): void {
    const { target, place } = this.at;
    if (!target) return;
    this.comesBack = true;
    void this.player.follow(target, { startSeconds: place.reached() ?? undefined });
  }

  // What the group does

  command(command: GroupCommand): void {
    const effect = commandEffect(command);
    if (effect.kind === 'stop') this.stop();
    if (effect.kind !== 'anchor') return;
    const { anchor, reportReady, track = this.at.target?.playlistItemId ?? null } = effect;
    this.at.place.move(anchor, this.player.isMusic ? track : null, reportReady);
    this.steps.moved(anchor, reportReady);
    if (anchor.playing) this.songs.plays(anchor);
    this.steps.showPlaying();
    const { port } = this.player;
    if (port && reportReady)
      this.at.later(JUMP_SETTLES_MS, () => port === this.player.port && void this.player.settle());
  }

  /** Only what the group plays: whoever joins one that plays nothing is told to stop, too. */
  private stop(): void {
    this.shown.showStopped();
    const { port, isMusic } = this.player;
    if (port && isMusic) this.stand(port.position());
    else if (port) {
      this.letGo();
      this.player.release();
      void bringVideoSession().then((session) => session.stop());
    }
  }

  queueCame(update: PlayQueueUpdate): void {
    if (this.brings) {
      this.early = update;
      return;
    }
    const target = queueTarget(update);
    const isNew = target?.playlistItemId !== this.at.target?.playlistItemId;
    const isAwaited = isNew || !EDITS.includes(update.Reason);
    const isPick = update.Reason === 'NewPlaylist' && !this.isToldAgain;
    this.isToldAgain = false;
    this.at.target = target;
    this.picks.listCame(isPick);
    if (!target) return;
    if (this.isClosed && !isPick) void this.player.show(target);
    else void this.player.follow(target, { isAwaited });
    if (!isAwaited) return;
    // Until the group says more, everyone stands where it is to begin.
    this.stand(target.startSeconds);
    this.steps.begins(target.startSeconds);
  }

  private stand(position: number): void {
    const { place, time, target } = this.at;
    const hostTime = place.clock.now() ?? time.now();
    const track = this.player.isMusic ? (target?.playlistItemId ?? null) : null;
    place.move({ playing: false, rate: 1, hostTime, position }, track);
  }

  // The line

  /** After a loss of the line the server tells everything anew. */
  joinedAgain(): void {
    this.isToldAgain = true;
    this.reports.joinedAgain();
    void this.ping();
    this.at.place.learnTimeAnew();
  }

  /** Finds out whether the server still counts this device in. */
  ping(): Promise<void> {
    return this.at.place.ping();
  }

  /** Tells that the player is ready, and hears how things stand. */
  settle(): Promise<void> {
    return this.player.settle();
  }

  // What is picked here

  /** The group takes every pick. */
  route(request: PlayRequest): null {
    const isPlain = request.startPositionTicks === undefined;
    this.play((account) => queueOfRequest(account, request), isPlain).catch((failure) =>
      toastWarning(errorText(failure)),
    );
    return null;
  }
  autoplay(): boolean {
    return this.at.isPicker;
  }
  queueLock(): string {
    return 'Pick an album or a playlist to play it for the group.';
  }

  /** `mayComeBack`: who picks what the group plays, after closing its player, wants to see it again. */
  async play(find: (account: Line) => Promise<NewQueue>, mayComeBack = false): Promise<void> {
    const wish = this.wishes.begin();
    const isWanted = () => this.wishes.current(wish) && !this.at.isOver;
    let isSent = false;
    try {
      const queue = await find(this.at.line);
      if (!isWanted()) return;
      const picked = queue.items[queue.index]?.Id;
      const isPlaying = picked !== undefined && picked === this.at.target?.itemId && !isGroupIdle();
      this.brings = false;
      if (mayComeBack && isPlaying && !this.player.port) this.comeBack();
      else isSent = await this.picks.send(queue);
    } finally {
      const { early } = this;
      this.brings = false;
      this.early = null;
      if (early && !isSent && isWanted()) this.queueCame(early);
    }
  }

  /** What the group plays, for another one to go on with. */
  list(): NewQueue | null {
    return this.picks.present();
  }

  /** What played goes on as this device's own. */
  close(): void {
    this.at.isOver = true;
    this.at.place.stop();
    this.player.close();
    controlGate.set(null);
    playRouter.set(null);
    stayAwake(false);
    syncLog.stop();
  }
}
