import { expect, test } from 'vitest';
import { allowedBy, capabilitiesFor, targetSupport } from './capabilities';
import { parseMessage } from './messages';

const ME = 'a1b2';
const play = (Data: object) => parseMessage({ MessageType: 'Play', Data }, ME);
const playstate = (Data: object) => parseMessage({ MessageType: 'Playstate', Data }, ME);
const general = (Name: string, Arguments?: unknown) =>
  parseMessage({ MessageType: 'GeneralCommand', Data: { Name, Arguments } }, ME);

test('only the signed-in user is obeyed, and the server where it names nobody', () => {
  const from = (ControllingUserId?: unknown) => playstate({ Command: 'Pause', ControllingUserId });
  for (const sender of [ME, 'A1-B2', '0'.repeat(32), '', undefined])
    expect(from(sender)).toEqual({ kind: 'pause' });
  expect(from('c3d4')).toBeNull();
});

test.each<[object, object | null]>([
  [
    { ItemIds: ['', 7, 'x'], StartIndex: 3 },
    { itemIds: ['x'], startIndex: 0, command: 'PlayNow' },
  ],
  [
    { ItemIds: ['x', 'y'], StartIndex: '1', PlayCommand: 'PlayLast' },
    { startIndex: 1, command: 'PlayLast' },
  ],
  [
    { ItemIds: ['x', 'y'], StartIndex: -1, PlayCommand: 'PlayMe' },
    { startIndex: 0, command: 'PlayNow' },
  ],
  [{ ItemIds: ['x'], StartPositionTicks: -5 }, { startPositionTicks: 0 }],
  [{ ItemIds: ['x'], StartPositionTicks: '6e8' }, { startPositionTicks: 6e8 }],
  [{ ItemIds: [''] }, null],
  [{ ItemIds: 'x' }, null],
])('what to play: %o', (data, expected) => {
  if (expected) expect(play(data)).toMatchObject(expected);
  else expect(play(data)).toBeNull();
});

test.each<[ReturnType<typeof general>, object | null]>([
  [playstate({ Command: 'Seek', SeekPositionTicks: -100 }), { kind: 'seek', positionTicks: 0 }],
  [playstate({ Command: 'Seek' }), null],
  [playstate({ Command: 'Rewind' }), { kind: 'skip', seconds: -10 }],
  [playstate({ Command: 'FastForward' }), { kind: 'skip', seconds: 30 }],
  [playstate({ Command: 'Dance' }), null],
  [general('SetVolume', { Volume: '150' }), { kind: 'setVolume', level: 1 }],
  [general('SetVolume', { Volume: 37.9 }), { kind: 'setVolume', level: 0.37 }],
  [general('SetVolume', { Volume: ' ' }), null],
  [general('ToggleMute'), { kind: 'mute', muted: 'toggle' }],
  [general('SetAudioStreamIndex', { Index: '2' }), { kind: 'audioTrack', index: 2 }],
  [general('SetAudioStreamIndex', { Index: -1 }), null],
  [general('SetSubtitleStreamIndex', { Index: '-1' }), { kind: 'subtitleTrack', index: null }],
  [general('SetSubtitleStreamIndex', []), null],
  [
    general('DisplayMessage', { Header: ' Home ', Text: 'Dinner' }),
    { kind: 'message', text: 'Home: Dinner' },
  ],
  [general('DisplayMessage', { Text: 'x'.repeat(300) }), { kind: 'message', text: 'x'.repeat(200) }],
  [general('DisplayMessage', { Header: ' ', Text: 5 }), null],
  [general('GoHome'), null],
  [parseMessage({ MessageType: 'Playstate', Data: ['Pause'] }, ME), null],
  [parseMessage({ MessageType: 'Sessions', Data: { Command: 'Pause' } }, ME), null],
])('command %#', (command, expected) => expect(command).toEqual(expected));

test('a TV lets its sound be muted, but leaves its volume to the set', () => {
  const tv = targetSupport({ isTV: true, inAppVolume: false });
  expect(targetSupport({ isTV: false, inAppVolume: false })).toBeNull();
  if (!tv) throw new Error('A TV can be controlled.');
  expect(capabilitiesFor(tv).SupportedCommands).toEqual([
    'Mute',
    'Unmute',
    'ToggleMute',
    'SetAudioStreamIndex',
    'SetSubtitleStreamIndex',
    'DisplayMessage',
  ]);
  expect(allowedBy(tv, { kind: 'volumeStep', steps: 1 })).toBe(false);
  expect(allowedBy(tv, { kind: 'mute', muted: true })).toBe(true);
});
