import { sees } from '../access';
import { dashed, dateText, randomId, readId } from '../ids';
import { refuse } from '../request';
import type { Session, Sessions } from '../sessions';
import { Members } from './members';
import { Messages, type State } from './messages';
import { Queue } from './queue';
import { MS, Timeline } from './timeline';

export type Report = { When: number; PositionTicks: number; IsPlaying: boolean; PlaylistItemId: string };

/** Milliseconds: how far off a position may be, how far a reported time, and the least notice before play goes on. */
const TOLERANCE = 500;
const BELIEVED = 2000;
const NOTICE = 500;

/**
 * People who watch together. The server keeps one timeline and tells of each change. It never asks whether anybody follows,
 * and waits without limit for whoever loads.
 */
export class Group {
  readonly id = randomId();
  readonly queue: Queue;
  readonly members: Members;
  #state: State = 'Idle';
  /** What was before the wait, and whether play comes after it. */
  #before: State = 'Idle';
  #willPlay = false;
  /** Play was forced, so nobody's loading stops it. */
  #forced = false;
  readonly #line: Timeline;
  readonly #tell: Messages;

  constructor(
    readonly name: string,
    readonly sessions: Sessions,
  ) {
    this.members = new Members(sessions);
    this.queue = new Queue(() => this.#now);
    this.#line = new Timeline(() => this.#now);
    this.#tell = new Messages(this.id, this.members, this.queue, this.#line, () => this.#state);
  }

  get #now() {
    return this.sessions.state.now();
  }

  info() {
    return {
      GroupId: this.id,
      GroupName: this.name,
      State: this.#state,
      Participants: [...new Set(this.members.list().map((member) => member.name))],
      LastUpdatedAt: dateText(this.#now),
    };
  }

  /** One item that is no more fails every question about the group. */
  isOpenTo(userId: string | undefined, items?: readonly string[]): boolean {
    const { state } = this.sessions;
    const user = state.user(userId) ?? refuse(500);
    return (items ?? this.queue.list.map((entry) => entry.ItemId)).every((id) =>
      sees(user, state.library.get(id) ?? refuse(500)),
    );
  }

  /** Who makes a group while something plays brings it along, with the list that was last reported. */
  create(session: Session) {
    this.members.add(session);
    const { playing } = session;
    if (playing) {
      const items = session.queue.flatMap((entry) => readId(entry.Id) ?? []);
      this.queue.set(items, items.indexOf(playing.item.id));
      this.#line.length = playing.item.runTicks ?? 0;
      this.#line.set(this.sessions.positionOf(playing));
      this.#state = this.#before = 'Waiting';
      this.#willPlay = !playing.report.IsPaused;
    }
    this.#tell.update(session.id, 'sender', 'GroupJoined', this.info());
    this.#welcome(session.id);
  }

  join(session: Session) {
    this.members.add(session);
    this.#tell.update(session.id, 'sender', 'GroupJoined', this.info());
    this.#tell.update(session.id, 'others', 'UserJoined', this.sessions.state.user(session.userId)?.name);
    this.#welcome(session.id);
  }

  /** If only this member was waited for, play goes on before he is gone. */
  leave(session: Session) {
    if (this.#state === 'Waiting') {
      this.members.change(session.id, { buffering: false });
      this.#endWait(session.id);
    }
    this.members.remove(session.id);
    this.#tell.update(session.id, 'sender', 'GroupLeft', dashed(this.id));
    this.#tell.update(session.id, 'others', 'UserLeft', this.sessions.state.user(session.userId)?.name);
  }

  ignoreWait(by: string, ignored: boolean) {
    this.members.change(by, { ignored });
    if (this.#state === 'Waiting') this.#endWait(by);
  }

  setQueue(by: string, items: readonly string[], index: number, position: number) {
    this.#load(by, 'NewPlaylist', () => {
      if (index < 0 || index >= items.length || !this.#allSee(items)) return false;
      this.queue.set(items, index);
      this.#begin();
      this.#line.set(position);
      return true;
    });
  }

  choose(by: string, entry: string) {
    this.#load(by, 'SetCurrentItem', () => {
      const found = this.queue.choose(entry);
      this.#begin();
      return found;
    });
  }

  /** Whoever names another entry than the current one pressed late; but the group waits from then on, and nobody is told. */
  step(by: string, entry: string, way: 1 | -1) {
    this.#load(by, way > 0 ? 'NextItem' : 'PreviousItem', () => {
      if (entry !== this.queue.currentId) return null;
      if (!this.queue.step(way)) return false;
      if (!this.queue.current) refuse(400);
      this.#begin();
      return true;
    });
  }

  add(by: string, items: readonly string[], next: boolean) {
    if (!items.length || !this.#allSee(items)) return;
    this.queue.add(items, next);
    this.#tell.queue(by, 'all', next ? 'QueueNext' : 'Queue');
  }

  remove(by: string, entries: readonly string[]) {
    const gone = this.queue.remove(entries);
    if (gone) this.#begin();
    this.#tell.queue(by, 'all', 'RemoveItems');
    if (gone && !this.queue.current) this.stop(by);
  }

  clear(by: string, currentToo: boolean) {
    this.queue.clear(currentToo);
    if (currentToo) this.#line.set(0);
    this.#tell.queue(by, 'all', 'RemoveItems');
    if (currentToo) this.stop(by);
  }

  move(by: string, entry: string, to: number) {
    if (this.queue.move(entry, to)) this.#tell.queue(by, 'all', 'MoveItem');
  }

  repeat(by: string, mode: Queue['repeat']) {
    this.queue.repeat = mode;
    this.queue.changed = this.#now;
    this.#tell.queue(by, 'all', 'RepeatMode');
  }

  shuffle(by: string, mode: Queue['shuffle']) {
    this.queue.mix(mode);
    this.#tell.queue(by, 'all', 'ShuffleMode');
  }

  unpause(by: string) {
    if (this.#state === 'Playing') return this.#tell.command(by, 'sender', 'Unpause');
    if (this.#state === 'Paused') return this.#play(by);
    if (this.#wait() === 'Idle') {
      this.#willPlay = true;
      this.#line.set(0);
      this.#tell.queue(by, 'all', 'NewPlaylist');
      this.members.changeAll({ buffering: true });
    } else if (this.#willPlay) {
      this.members.changeAll({ buffering: false });
      this.#play(by);
      this.#forced = true;
    } else {
      this.#willPlay = true;
      this.#tell.state(by, 'Unpause');
    }
  }

  pause(by: string) {
    if (this.#state === 'Idle') return this.#tell.command(by, 'sender', 'Stop');
    if (this.#state === 'Paused') return this.#tell.command(by, 'sender', 'Pause');
    if (this.#state === 'Playing') return this.#pause(by);
    this.#willPlay = false;
    this.#tell.state(by, 'Pause');
  }

  stop(by: string) {
    const to = this.#state === 'Idle' ? 'sender' : 'all';
    this.#become('Idle');
    this.#tell.command(by, to, 'Stop');
  }

  seek(by: string, to: number) {
    if (this.#state === 'Idle') return this.#tell.command(by, 'sender', 'Stop');
    if (this.#wait() === 'Playing') this.#willPlay = true;
    this.#line.set(this.#line.within(to));
    this.#tell.command(by, 'all', 'Seek');
    this.members.changeAll({ buffering: true });
    this.#tell.state(by, 'Seek');
  }

  /** Who names another entry than the current one turns a playing group into one that will pause. */
  buffering(by: string, entry: string) {
    if (this.#state === 'Idle') return this.#tell.command(by, 'sender', 'Stop');
    if (this.#state === 'Playing' && this.#forced) return;
    const before = this.#wait();
    const knows = entry === this.queue.currentId;
    this.members.change(by, { buffering: true });
    if (!knows) return this.#tell.queue(by, 'sender', 'SetCurrentItem');
    if (before === 'Playing') {
      this.#willPlay = true;
      this.#line.set(this.#line.reached);
      this.#tell.command(by, 'ready', 'Pause');
    } else if (!this.#willPlay) this.#tell.command(by, 'sender', 'Pause');
    this.#tell.state(by, 'Buffer');
  }

  ready(by: string, report: Report) {
    // Who asks while nobody waits has lost the group, and hears how things stand.
    if (this.#state === 'Idle') return this.#tell.command(by, 'sender', 'Stop');
    if (this.#state === 'Paused') return this.#tell.command(by, 'sender', 'Pause');
    if (this.#state === 'Playing') return this.#tell.command(by, 'sender', 'Unpause');

    const knows = report.PlaylistItemId === this.queue.currentId;
    this.members.change(by, { buffering: true });
    if (!knows) return this.#tell.queue(by, 'sender', 'SetCurrentItem');
    const now = this.#now;
    const late = now - report.When;
    const distance = (this.#line.position - this.#line.within(report.PositionTicks)) / MS;
    /** Milliseconds until the member, who may be playing, is where the group stands. */
    const behind = report.IsPlaying && Math.abs(late) <= BELIEVED ? distance - late : distance;
    if (Math.abs(distance) > TOLERANCE && !(this.#willPlay && report.IsPlaying)) {
      this.#tell.command(by, 'sender', 'Seek');
      return this.#tell.state(by, 'Ready');
    }
    this.members.change(by, { buffering: false });
    if (this.members.waited) {
      if (this.#willPlay) this.#tell.command(by, 'sender', 'Pause', now + behind);
    } else if (this.#willPlay) {
      const notice = 2 * this.members.highestPing;
      this.#line.since = now + Math.max(behind, notice);
      this.#tell.command(by, behind > notice && report.IsPlaying ? 'others' : 'all', 'Unpause');
      this.#become('Playing');
      this.#tell.state(by, 'Ready');
    } else this.#pauseAfterWait(by);
  }

  /** A pause that was asked for during the wait counts the time waited as played. From a group that was idle nothing comes. */
  #pauseAfterWait(by: string) {
    const before = this.#before;
    this.#become('Paused');
    if (before === 'Playing') this.#pause(by);
    if (before !== 'Paused') return;
    this.#tell.command(by, 'all', 'Pause');
    this.#tell.state(by, 'Ready');
  }

  /** A new member loads what the others watch, and they wait for him. */
  #welcome(id: string) {
    if (this.#state === 'Idle') return this.#tell.command(id, 'sender', 'Stop');
    if (this.#wait() === 'Playing') {
      this.#willPlay = true;
      this.#line.set(this.#line.reached);
    }
    this.#tell.queue(id, 'sender', 'NewPlaylist');
    this.members.change(id, { buffering: true });
    this.#tell.command(id, 'ready', 'Pause');
  }

  #allSee(items: readonly string[]) {
    return this.members.list().every((member) => this.isOpenTo(member.userId, items));
  }

  #become(state: State) {
    this.#state = state;
    this.#forced = false;
  }

  /** Tells what was before. A group that waits already goes on with that wait. */
  #wait(): State {
    const before = this.#state;
    if (before === 'Waiting') return before;
    this.#before = before;
    this.#willPlay = false;
    this.#become('Waiting');
    return before;
  }

  /**
   * Everybody loads another entry, and then it plays. When there is none, all is as before, but a group that was waiting
   * is idle. When `change` fails or gives null, the group waits.
   */
  #load(by: string, reason: string, change: () => boolean | null) {
    const before = this.#wait();
    this.#willPlay = true;
    const changed = change();
    if (changed) {
      this.#tell.queue(by, 'all', reason);
      this.members.changeAll({ buffering: true });
    } else if (changed === false) this.#become(before === 'Waiting' ? 'Idle' : before);
  }

  /** Unless somebody else must load, it goes on; or becomes a pause that nobody hears of. */
  #endWait(by: string) {
    if (this.members.waited) return;
    if (this.#willPlay) this.#play(by);
    else this.#become('Paused');
  }

  #play(by: string) {
    this.#become('Playing');
    this.#line.since = this.#now + Math.max(2 * this.members.highestPing, NOTICE);
    this.#tell.command(by, 'all', 'Unpause');
    this.#tell.state(by, 'Unpause');
  }

  #pause(by: string) {
    this.#become('Paused');
    this.#line.set(this.#line.reached);
    this.#tell.command(by, 'all', 'Pause');
    this.#tell.state(by, 'Pause');
  }

  #begin() {
    const { current } = this.queue;
    const item = current && (this.sessions.state.library.get(current.ItemId) ?? refuse(500));
    this.#line.length = item?.runTicks ?? 0;
    this.#line.set(0);
  }
}
