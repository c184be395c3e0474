import { normalizeId } from '@/accounts/addresses';
import type { SocketMessage } from '@/api/socket';
import { isObject } from '@/basics/guards';

// What other devices tell this one. The server hands on whatever it gets, so each message is checked here.

const PLAY_COMMANDS = ['PlayNow', 'PlayNext', 'PlayLast', 'PlayInstantMix', 'PlayShuffle'] as const;
const REWIND_SECONDS = 10;
const FAST_FORWARD_SECONDS = 30;
const LONGEST_TEXT = 200;

export type PlayOrder = {
  kind: 'play';
  command: (typeof PLAY_COMMANDS)[number];
  itemIds: string[];
  /** The place in `itemIds` to begin at. */
  startIndex: number;
  startPositionTicks: number;
};

export type RemoteCommand =
  | PlayOrder
  | { kind: 'stop' | 'pause' | 'unpause' | 'playPause' | 'next' | 'previous' }
  | { kind: 'seek'; positionTicks: number }
  | { kind: 'skip'; seconds: number }
  /** From 0 to 1. */
  | { kind: 'setVolume'; level: number }
  | { kind: 'volumeStep'; steps: 1 | -1 }
  | { kind: 'mute'; muted: boolean | 'toggle' }
  | { kind: 'audioTrack'; index: number }
  /** Null for no subtitles. */
  | { kind: 'subtitleTrack'; index: number | null }
  | { kind: 'message'; text: string };

type Fields = Record<string, unknown>;

/** Some devices send their numbers as text. */
function readNumber(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? Math.trunc(number) : null;
}
const readText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

/** The server lets some accounts command everybody's devices. Of what concerns nobody it tells zeros as the sender. */
function isFromUser({ ControllingUserId: sender }: Fields, userId: string): boolean {
  if (typeof sender !== 'string' || !sender) return true;
  const id = normalizeId(sender);
  return /^0+$/.test(id) || id === normalizeId(userId);
}

/** Null for what makes no sense here, or comes from somebody else than the signed-in user. */
export function parseMessage({ MessageType, Data }: SocketMessage, userId: string): RemoteCommand | null {
  if (!isObject(Data) || !isFromUser(Data, userId)) return null;
  if (MessageType === 'Play') return readPlay(Data);
  if (MessageType === 'Playstate') return readPlaystate(Data);
  return MessageType === 'GeneralCommand' ? readGeneral(Data) : null;
}

function readPlay({ ItemIds, PlayCommand, StartIndex, StartPositionTicks }: Fields): RemoteCommand | null {
  const itemIds = (Array.isArray(ItemIds) ? ItemIds : []).filter((id) => typeof id === 'string' && id);
  if (!itemIds.length) return null;
  const startIndex = readNumber(StartIndex) ?? 0;
  return {
    kind: 'play',
    command: PLAY_COMMANDS.find((command) => command === PlayCommand) ?? 'PlayNow',
    itemIds,
    startIndex: itemIds[startIndex] ? startIndex : 0,
    startPositionTicks: Math.max(0, readNumber(StartPositionTicks) ?? 0),
  };
}

function readPlaystate({ Command, SeekPositionTicks }: Fields): RemoteCommand | null {
  switch (Command) {
    case 'Stop':
      return { kind: 'stop' };
    case 'Pause':
      return { kind: 'pause' };
    case 'Unpause':
      return { kind: 'unpause' };
    case 'PlayPause':
      return { kind: 'playPause' };
    case 'NextTrack':
      return { kind: 'next' };
    case 'PreviousTrack':
      return { kind: 'previous' };
    case 'Rewind':
      return { kind: 'skip', seconds: -REWIND_SECONDS };
    case 'FastForward':
      return { kind: 'skip', seconds: FAST_FORWARD_SECONDS };
    case 'Seek': {
      const position = readNumber(SeekPositionTicks);
      return position === null ? null : { kind: 'seek', positionTicks: Math.max(0, position) };
    }
    default:
      return null;
  }
}

function readGeneral({ Name, Arguments }: Fields): RemoteCommand | null {
  const { Volume, Index, Header, Text } = isObject(Arguments) ? Arguments : {};
  const index = readNumber(Index);
  switch (Name) {
    case 'SetVolume': {
      const volume = readNumber(Volume);
      return volume === null ? null : { kind: 'setVolume', level: Math.min(100, Math.max(0, volume)) / 100 };
    }
    case 'VolumeUp':
      return { kind: 'volumeStep', steps: 1 };
    case 'VolumeDown':
      return { kind: 'volumeStep', steps: -1 };
    case 'Mute':
      return { kind: 'mute', muted: true };
    case 'Unmute':
      return { kind: 'mute', muted: false };
    case 'ToggleMute':
      return { kind: 'mute', muted: 'toggle' };
    case 'SetAudioStreamIndex':
      return index === null || index < 0 ? null : { kind: 'audioTrack', index };
    case 'SetSubtitleStreamIndex':
      return index === null ? null : { kind: 'subtitleTrack', index: index < 0 ? null : index };
    case 'DisplayMessage': {
      const text = [readText(Header), readText(Text)].filter(Boolean).join(': ').slice(0, LONGEST_TEXT);
      return text ? { kind: 'message', text } : null;
    }
    default:
      return null;
  }
}

/** For the log. */
export const actionName = (command: RemoteCommand): string =>
  command.kind === 'play' ? command.command : command.kind;
