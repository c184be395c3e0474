import { errorText } from '@/accounts/errors';
import { askGroup } from '@/api/syncPlay';
import { secondsToTicks, ticksToSeconds } from '@/api/ticks';
import { audioState } from '@/audio/store';
import { type ControlAction, controlGate } from '@/playback/groupGates';
import { continuesFilm } from '@/playback/nextUp';
import { player } from '@/playback/player';
import { playerState } from '@/playback/store';
import { usePlaybackSettings } from '@/settings/playback';
import { syncPlayRepeat } from '@/together/serverGroups';
import { togetherState } from '@/together/store';
import type { Anchor } from '@/together/timeline';
import { toast, toastWarning } from '@/ui/toast';
import type { OutsideStep } from '../bindPort';
import type { PlayerPort } from '../playerPort';
import { PENDING_LIMIT } from '../playIntent';
import { isGroupIdle } from './shownGroup';
import type { InTurn, Standing } from './standing';

/** A player that stops so near to the end has reached it. */
const END_S = 1;
/** By then a player has begun. */
const STARTED_MS = 1500;
const MOVED_ON_S = 1;

/** The controls of this device as wishes to the group. */
export class GroupSteps {
  private readonly inTurn: InTurn;
  /** Where the group stood when somebody here asked it to pause while it waited. */
  private pauseAt: number | null = null;
  /** The last place that the group was told to stand at. */
  private stand = 0;

  constructor(
    private readonly at: Standing,
    private readonly port: () => PlayerPort | null,
  ) {
    this.inTurn = at.lane();
  }

  async control(action: ControlAction): Promise<void> {
    if (action.action === 'rate') {
      toast('SyncPlay groups play at normal speed.');
      return;
    }
    this.showAtOnce(action);
    try {
      await this.inTurn(() => this.ask(action));
    } catch (failure) {
      toastWarning(errorText(failure));
    }
  }

  private showAtOnce({ action }: ControlAction): void {
    if (action !== 'play' && action !== 'pause') return;
    this.at.place.intent.sent(action === 'play');
    this.showPlaying();
    this.at.later(PENDING_LIMIT + 50, () => this.showPlaying());
    if (action === 'play') return;
    if (togetherState().waiting) this.pauseAt = this.stand;
    const port = this.port();
    if (port?.isPlaying()) port.pause();
  }

  private ask(action: Exclude<ControlAction, { action: 'rate' }>): Promise<void> {
    const { api } = this.at.line;
    switch (action.action) {
      case 'play':
        return this.isDropped() ? this.pickAgain(playerState().position) : this.start();
      case 'pause':
        return askGroup(api, 'Pause');
      case 'seek':
        return this.isDropped()
          ? this.pickAgain(action.position)
          : askGroup(api, 'Seek', { PositionTicks: secondsToTicks(action.position) });
      case 'next':
        return this.next();
      case 'previous':
        return this.previous();
      case 'jump':
        return this.jump(action.key);
      case 'shuffle':
        return askGroup(api, 'SetShuffleMode', { Mode: action.on ? 'Shuffle' : 'Sorted' });
      case 'repeat':
        return askGroup(api, 'SetRepeatMode', { Mode: syncPlayRepeat(action.mode) });
    }
  }

  /** After the end a title begins anew. */
  private async start(): Promise<void> {
    const { line, place } = this.at;
    if (place.isAtEnd) await askGroup(line.api, 'Seek', { PositionTicks: 0 });
    await askGroup(line.api, 'Unpause');
  }

  /** Some refusals leave a group without a title, and nobody is told: it still stands here. */
  private isDropped(): boolean {
    return isGroupIdle() && playerState().now !== null;
  }

  /** The server would begin it anew. */
  private async pickAgain(position: number): Promise<void> {
    const { now } = playerState();
    if (!now) return;
    const { item, queue } = now;
    const { entries, index } = audioState().queue;
    const rest = now.kind === 'audio' ? { list: entries.map((entry) => entry.item), index } : { queue };
    player.play({ item, ...rest, startPositionTicks: secondsToTicks(position) });
  }

  // A step past either end does nothing at best: a group that waits for somebody drops its title for it.

  async next(): Promise<void> {
    const { target, line } = this.at;
    if (!target) return;
    const { now } = playerState();
    const { entries, entryIndex, repeat, playlistItemId: PlaylistItemId } = target;
    if (entryIndex + 1 < entries.length || repeat !== 'off')
      await askGroup(line.api, 'NextItem', { PlaylistItemId });
    // Behind the only episode of a list the server knows no other.
    else if (now?.kind === 'video' && now.next) player.play({ item: now.next, startPositionTicks: 0 });
  }

  /** The row may be of the list before. An entry that the server doesn't know leaves everyone without one. */
  private async jump(PlaylistItemId: string): Promise<void> {
    const isKnown = this.at.target?.entries.some((entry) => entry.playlistItemId === PlaylistItemId);
    if (isKnown) await askGroup(this.at.line.api, 'SetPlaylistItem', { PlaylistItemId });
  }

  async previous(): Promise<void> {
    const { target, line } = this.at;
    if (!target || (target.entryIndex === 0 && target.repeat === 'off')) return;
    await askGroup(line.api, 'PreviousItem', { PlaylistItemId: target.playlistItemId });
  }

  /** What the play button is about: the wish, until the group has answered. */
  showPlaying(): void {
    const { intent, follower, runsOn } = this.at.place;
    controlGate.setPlaying(intent.value(runsOn || !!follower.current?.playing));
  }

  // What the group was told

  /** A pause that was asked for during a wait counts the time waited as played: then everyone goes back. */
  moved(anchor: Anchor, isJump: boolean): void {
    const { pauseAt } = this;
    if (anchor.playing || isJump) this.pauseAt = null;
    else if (pauseAt !== null && anchor.position > pauseAt + MOVED_ON_S) {
      this.pauseAt = null;
      void this.control({ action: 'seek', position: pauseAt });
    }
    if (!anchor.playing) this.stand = anchor.position;
    else this.at.later(STARTED_MS, () => this.beginsAtEnd(anchor));
    if (isJump) this.backIntoTitle(anchor);
  }

  /** The server's timeline runs on past the end of a title, and there it would wait for its members without limit. */
  private backIntoTitle({ position }: Anchor): void {
    const item = playerState().now?.item;
    const end = ticksToSeconds(item?.RunTimeTicks);
    if (item?.Id === this.at.target?.itemId && end > 0 && position > end)
      void this.control({ action: 'seek', position: end });
  }

  /** Somebody jumped to the very end: there no player starts, so none would tell that it is over. */
  private beginsAtEnd(anchor: Anchor): void {
    const { place } = this.at;
    const { status, duration } = playerState();
    const isOver = place.follower.current === anchor && duration > 0 && (place.reached() ?? 0) > duration;
    if (isOver && (status === 'ready' || status === 'ended') && this.port()?.isPlaying() === false)
      this.ended(status === 'ended');
  }

  begins(startSeconds: number): void {
    this.stand = startSeconds;
    this.pauseAt = null;
  }

  // What the player did by itself

  /** The end of a title is no pause of the user's, though the player stops. */
  outside(step: OutsideStep): void {
    const { position, duration } = playerState();
    const isEnd = step.action === 'pause' && duration > 0 && position > duration - END_S;
    if (!isEnd) void this.control(step);
  }

  /** Nobody tells a group that its title is over; whoever joined later would stand behind the end. `isTold`: by the player. */
  ended(isTold = true): void {
    const { target, isPicker, place, line } = this.at;
    if (!target) return;
    const { current } = place.follower;
    const { now } = playerState();
    // The player of whoever picked the title has gone on to what follows it by itself, if it came to the end.
    const hasMore = target.entryIndex + 1 < target.entries.length || (!(isPicker && isTold) && !!now?.next);
    const isWanted =
      now?.kind === 'audio' || continuesFilm(now) || usePlaybackSettings.getState().autoplayNext;
    const goesOn = hasMore && isWanted;
    this.at.bringNext(
      () => void (goesOn ? this.next() : askGroup(line.api, 'Pause')).catch(() => {}),
      () => place.follower.current === current,
    );
  }
}
