import { dateText } from '../ids';
import type { Members, To } from './members';
import type { Queue } from './queue';
import type { Timeline } from './timeline';

export type State = 'Idle' | 'Waiting' | 'Paused' | 'Playing';

/** What the members of a group are told. `by` is whose request brought it about. */
export class Messages {
  constructor(
    private readonly groupId: string,
    private readonly members: Members,
    private readonly list: Queue,
    private readonly line: Timeline,
    private readonly stateNow: () => State,
  ) {}

  update(by: string, to: To, type: string, data: unknown) {
    this.members.send(by, to, 'SyncPlayGroupUpdate', { GroupId: this.groupId, Data: data, Type: type });
  }

  command(by: string, to: To, command: 'Unpause' | 'Pause' | 'Seek' | 'Stop', when = this.line.since) {
    this.members.send(by, to, 'SyncPlayCommand', {
      GroupId: this.groupId,
      PlaylistItemId: this.list.currentId,
      When: dateText(when),
      PositionTicks: this.line.position,
      Command: command,
      EmittedAt: dateText(this.line.now()),
    });
  }

  state(by: string, reason: 'Unpause' | 'Pause' | 'Seek' | 'Buffer' | 'Ready') {
    this.update(by, 'all', 'StateUpdate', { State: this.stateNow(), Reason: reason });
  }

  queue(by: string, to: To, reason: string) {
    const isPlaying = this.stateNow() === 'Playing';
    this.update(by, to, 'PlayQueue', {
      Reason: reason,
      LastUpdate: dateText(this.list.changed),
      Playlist: this.list.list,
      PlayingItemIndex: this.list.index,
      StartPositionTicks: isPlaying ? this.line.reached : this.line.position,
      IsPlaying: isPlaying,
      ShuffleMode: this.list.shuffle,
      RepeatMode: this.list.repeat,
    });
  }
}
