import { ticksToSeconds } from '@/api/ticks';
import { isoToMs } from './clockSync';
import type { Anchor } from './timeline';

// What the server says of its groups, in the app's own words.

/** `stale`: who is in it is no longer known. */
export type SyncPlayGroup = {
  id: string;
  name: string;
  state: string;
  participants: readonly string[];
  stale?: boolean;
};

export type SyncPlayEntry = { itemId: string; playlistItemId: string };

/** What is to play. Each entry has an id of its own: an item can stand in the list twice. */
export type SyncPlayQueueTarget = SyncPlayEntry & {
  startSeconds: number;
  entries: readonly SyncPlayEntry[];
  entryIndex: number;
  shuffle: boolean;
  repeat: RepeatMode;
};
type RepeatMode = 'off' | 'all' | 'one';

type Absent = null | undefined;
export type GroupInfo = {
  GroupId?: string | Absent;
  GroupName?: string | Absent;
  State?: string | Absent;
  Participants?: readonly string[] | Absent;
};
export type GroupCommand = {
  Command?: string | Absent;
  When?: string | Absent;
  PositionTicks?: number | Absent;
  PlaylistItemId?: string | Absent;
};
export type PlayQueueUpdate = {
  Reason?: string | Absent;
  Playlist?: readonly { ItemId?: string | Absent; PlaylistItemId?: string | Absent }[] | Absent;
  PlayingItemIndex?: number | Absent;
  StartPositionTicks?: number | Absent;
  ShuffleMode?: string | Absent;
  RepeatMode?: string | Absent;
  IsPlaying?: boolean | Absent;
};

export type CommandEffect =
  /** `reportReady`: the group waits until everyone stands there. */
  { kind: 'anchor'; anchor: Anchor; reportReady: boolean; track?: string } | { kind: 'stop' | 'ignore' };

export function commandEffect({ Command, When, PositionTicks, PlaylistItemId }: GroupCommand): CommandEffect {
  if (Command === 'Stop') return { kind: 'stop' };
  const hostTime = isoToMs(When);
  const isKnown = Command === 'Unpause' || Command === 'Pause' || Command === 'Seek';
  if (!isKnown || !Number.isFinite(hostTime)) return { kind: 'ignore' };
  const position = ticksToSeconds(PositionTicks);
  return {
    kind: 'anchor',
    anchor: { playing: Command === 'Unpause', rate: 1, hostTime, position },
    reportReady: Command === 'Seek',
    ...(PlaylistItemId && { track: PlaylistItemId }),
  };
}

const REPEAT = { off: 'RepeatNone', all: 'RepeatAll', one: 'RepeatOne' } as const;
export const syncPlayRepeat = (mode: RepeatMode) => REPEAT[mode];

export function queueTarget(update: PlayQueueUpdate): SyncPlayQueueTarget | null {
  const list = (update.Playlist ?? []).map(({ ItemId, PlaylistItemId }) => ({
    itemId: ItemId ?? '',
    playlistItemId: PlaylistItemId ?? '',
  }));
  const isWhole = (entry: SyncPlayEntry) => !!entry.itemId && !!entry.playlistItemId;
  const playing = list[update.PlayingItemIndex ?? 0];
  if (!playing || !isWhole(playing)) return null;
  const entries = list.filter(isWhole);
  return {
    ...playing,
    startSeconds: ticksToSeconds(update.StartPositionTicks),
    entries,
    entryIndex: entries.findIndex(({ playlistItemId }) => playlistItemId === playing.playlistItemId),
    shuffle: update.ShuffleMode === 'Shuffle',
    repeat: update.RepeatMode === REPEAT.all ? 'all' : update.RepeatMode === REPEAT.one ? 'one' : 'off',
  };
}

// Who is there

export const groupView = ({ GroupId, GroupName, State, Participants }: GroupInfo): SyncPlayGroup | null =>
  GroupId
    ? { id: GroupId, name: GroupName || 'Group', state: State ?? 'Idle', participants: Participants ?? [] }
    : null;

export function withUserJoined(group: SyncPlayGroup, name: string | null): SyncPlayGroup {
  if (!name) return { ...group, stale: true };
  if (group.participants.includes(name)) return group;
  return { ...group, participants: [...group.participants, name] };
}

/** The server tells a name, but two devices of one person count once: only it knows who is left. */
export const withUserLeft = (group: SyncPlayGroup): SyncPlayGroup => ({ ...group, stale: true });

/** Null while nobody knows. */
export const groupCount = ({ stale, participants }: SyncPlayGroup): number | null =>
  stale || !participants.length ? null : participants.length;

const STATES: Readonly<Record<string, string>> = {
  Playing: 'Playing',
  Paused: 'Paused',
  Waiting: 'Waiting for everyone',
};
export const groupStateLabel = (state: string): string => STATES[state] ?? 'Nothing playing';
