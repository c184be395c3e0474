import { errorText } from '@/accounts/errors';
import { getGroup } from '@/api/syncPlay';
import { createGate } from '@/net/gates';
import { keepRunning } from '@/platform/notInFront';
import { controlGate, playRouter } from '@/playback/groupGates';
import { playerState } from '@/playback/store';
import {
  commandEffect,
  type GroupCommand,
  groupView,
  type PlayQueueUpdate,
  queueTarget,
} from '@/together/serverGroups';
import { setSyncPlayView, setTogether, togetherState } from '@/together/store';
import { toast } from '@/ui/toast';
import { bringVideoSession } from '@/video/onDemand';
import { syncLog } from '../syncLog';
import type { Time } from '../time';
import { GroupPicks } from './groupPicks';
import { GroupPlayer } from './groupPlayer';
import { type NewQueue, queueOfRequest } from './newQueue';
import { GroupReports } from './reports';
import { type Line, Standing } from './standing';
import { GroupSteps } from './steps';

/** So long a player takes to say that it loads after a jump. */
const JUMP_SETTLES_MS = 450;
const EDIT_LOCK = 'Pick an album or a playlist to play it for the group.';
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
export class GroupMember {
  private readonly at: Standing;
  private readonly player: GroupPlayer;
  private readonly reports: GroupReports;
  private readonly picks: GroupPicks;
  readonly steps: GroupSteps;
  private readonly wishes = createGate();
  private readonly looks = createGate();
  /** The player was closed here, and finds its way back while the others go on. */
  private comesBack = false;
  private isToldAgain = false;
  /** What the server made a list of by itself, until the one that this device brings is on its way. */
  private early: PlayQueueUpdate | null = null;

  /** `brings`: a list follows right after the joining. */
  constructor(
    line: Line,
    readonly groupId: string,
    time: Time,
    private brings: boolean,
  ) {
    this.at = new Standing(line, groupId, time);
    const port = () => this.player.port;
    const position = () => port()?.position() ?? playerState().position;
    this.picks = new GroupPicks(this.at);
    this.steps = new GroupSteps(this.at, port);
    this.reports = new GroupReports(this.at, position, () => void this.refresh());
    this.player = new GroupPlayer(line, time, {
      loading: () => this.loads(),
      bound: (bound) => {
        this.at.place.follower.attach(bound);
        controlGate.set((action) => {
          void this.steps.control(action);
          return true;
        });
        this.steps.showPlaying();
      },
      ready: () => this.isReady(),
      buffering: (isBuffering) => {
        if (!isBuffering) return this.isReady();
        this.reports.buffering();
        // It starts again with the others, not a moment before.
        port()?.pause();
      },
      outside: this.steps.outside,
      reached: this.steps.reached,
      ended: this.steps.ended,
      gone: () => {
        this.comesBack = false;
        this.letGo();
        this.reports.ignore(true);
      },
      appeared: ({ Id }) => {
        if (Id === this.at.target?.itemId) this.comeBack();
      },
    });
    playRouter.set({
      route: (request) => {
        const picked = request.startPositionTicks === undefined;
        this.play((account) => queueOfRequest(account, request), picked).catch((failure) =>
          toast(errorText(failure), { icon: 'exclamationmark.triangle' }),
        );
        return null;
      },
      autoplay: () => this.at.isPicker,
      queueLock: () => EDIT_LOCK,
    });
    keepRunning('together', true);
    syncLog.start('guest');
    this.at.place.start();
  }

  // What the player does

  private loads(): void {
    this.letGo();
    if (this.comesBack) return;
    this.reports.ignore(false);
    this.reports.buffering();
  }

  private isReady(): void {
    this.comesBack = false;
    this.reports.ignore(false);
    this.reports.ready();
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
    this.at.place.move(anchor, this.player.isMusic ? track : null);
    this.steps.moved(anchor, reportReady);
    this.steps.showPlaying();
    const { port } = this.player;
    if (port && reportReady)
      this.at.later(JUMP_SETTLES_MS, () => port === this.player.port && void this.player.settle());
  }

  /** Only what the group plays: whoever joins one that plays nothing is told to stop, too. */
  private stop(): void {
    this.showState('Idle');
    const { port, isMusic } = this.player;
    if (isMusic) port?.pause();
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
    this.picks.listCame(update.Reason === 'NewPlaylist' && !this.isToldAgain);
    this.isToldAgain = false;
    this.at.target = target;
    if (!target) return;
    void this.player.follow(target, { isAwaited });
    if (!isAwaited) return;
    // Until the group says more, everyone stands where it is to begin.
    const { place, time } = this.at;
    const { startSeconds: position, playlistItemId } = target;
    const hostTime = place.clock.now() ?? time.now();
    place.move({ playing: false, rate: 1, hostTime, position }, this.player.isMusic ? playlistItemId : null);
    this.steps.begins(position);
  }

  showState(state: string): void {
    const { group } = togetherState().syncplay;
    if (group) setSyncPlayView({ group: { ...group, state } });
    setTogether({ waiting: state === 'Waiting' });
  }

  /** Who is there and what it does: the server doesn't tell of every change. */
  async refresh(): Promise<void> {
    const look = this.looks.begin();
    const info = await getGroup(this.at.line.api, this.groupId).catch(() => null);
    const group = info && groupView(info);
    if (!group || this.at.isOver || !this.looks.current(look)) return;
    setSyncPlayView({ group });
    setTogether({ waiting: group.state === 'Waiting' });
  }

  // The line

  /** After a loss of the line the server tells everything anew. */
  joinedAgain(): void {
    this.isToldAgain = true;
    void this.ping();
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

  /** `mayComeBack`: who picks what the group plays, after closing its player, wants to see it again. */
  async play(find: (account: Line) => Promise<NewQueue>, mayComeBack = false): Promise<void> {
    const wish = this.wishes.begin();
    const queue = await find(this.at.line);
    if (this.at.isOver || !this.wishes.current(wish)) return;
    const { early } = this;
    this.brings = false;
    this.early = null;
    const isPlaying = queue.items[queue.index]?.Id === this.at.target?.itemId;
    if (mayComeBack && isPlaying && !this.player.port) this.comeBack();
    else if (!(await this.picks.send(queue)) && early) this.queueCame(early);
  }

  /** What played goes on as this device's own. */
  close(): void {
    this.at.isOver = true;
    this.at.place.stop();
    this.player.close();
    controlGate.set(null);
    playRouter.set(null);
    keepRunning('together', false);
    syncLog.stop();
  }
}
