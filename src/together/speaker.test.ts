import { expect, test } from 'vitest';
import { keepChoice, muteSession, soundDevice, speakerLabel, speakerNote, validChoice } from './speaker';
import { initialTogether, type TogetherState } from './store';

const members = [
  { id: 'ben', name: 'Ben · Pixel' },
  { id: 'lea', name: 'Lea', away: true },
];

test.each([
  // Choice, what stays chosen, what plays, and whether it can be chosen now.
  [null, null, null, true],
  ['host', 'host', 'host', true],
  ['ben', 'ben', 'ben', true],
  ['lea', 'lea', 'host', false],
  ['gone', 'host', 'host', false],
])('the sound of %s', (choice, kept, plays, valid) => {
  const rules = [keepChoice, soundDevice, validChoice].map((rule) => rule(choice, members, 'host'));
  expect(rules).toEqual([kept, plays, valid]);
});

test('only a room that listens silences its other devices, and names the one that is heard', () => {
  const speaker = { target: 'ben', selfId: 'me', hostId: 'host' };
  const room: TogetherState = { ...initialTogether, mode: 'nearby', kind: 'audio', speaker };
  expect(
    [
      room,
      { ...room, kind: 'video' as const },
      { ...room, speaker: { ...speaker, target: 'me' } },
      { ...room, speaker: { ...speaker, target: null } },
    ].map(muteSession),
  ).toEqual([true, false, false, false]);
  const facts = { hostName: null, members };
  const told = (target: string | null) => speakerLabel({ ...speaker, target }, facts);
  expect([told(null), told('me'), told('host'), told('ben'), told('gone')]).toEqual([
    'Every device',
    'This device',
    'The host',
    'Ben · Pixel',
    'Another device',
  ]);
  expect(speakerNote({ ...speaker, target: null }, facts)).toBe('Sound plays on every device now.');
});
