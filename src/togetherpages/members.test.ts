import { expect, test } from 'vitest';
import { initialTogether, type TogetherState } from '@/together/store';
import type { Member } from '@/together/wire';
import { type Facts, MAIN } from './facts';
import { memberRow, speakerSections } from './members';

const facts = (st: Partial<TogetherState>, unfolded: string | null = null): Facts => ({
  st: { ...initialTogether, mode: 'nearby', ...st },
  item: null,
  playing: null,
  server: null,
  offline: false,
  env: { nearbyOn: true, network: null },
  step: MAIN,
  go() {},
  unfolded,
  unfold() {},
});
const ben: Member = { id: 'ben', name: 'Ben · Galaxy Tab', local: false };

test.each<[Partial<Member>, 'host' | 'guest', string]>([
  [{}, 'host', 'Streams from you'],
  [{}, 'guest', 'Streams from the host'],
  [{ local: true, buffering: true }, 'host', 'Own download · Loading'],
  [{ noMedia: true, server: true }, 'guest', 'Not playing this'],
  [{ away: true, local: true }, 'host', 'Reconnecting…'],
])('%j for the %s', (member, role, detail) => {
  expect(memberRow(facts({ role }), { ...ben, ...member }).detail).toBe(detail);
});

test('only the host sends people away, and is asked first', () => {
  const buttons = (role: 'host' | 'guest', unfolded?: string) => {
    const { button, answers = [] } = memberRow(facts({ role }, unfolded), ben);
    return [button, ...answers].map((press) => press?.title);
  };
  expect(buttons('guest')).toEqual([undefined]);
  expect(buttons('host')).toEqual(['Remove']);
  expect(buttons('host', 'ben')).toEqual(['Cancel', 'Remove', 'Remove and block this device']);
});

test('the host chooses whose device is heard; a guest reads it', () => {
  const music: Partial<TogetherState> = {
    kind: 'audio',
    item: { id: 'song', name: 'Eleven Oranges', type: 'Audio' },
    members: [{ ...ben, away: true }],
    speaker: { target: 'ben', selfId: 'me', hostId: 'me' },
  };
  const rows = (st: Partial<TogetherState>) =>
    speakerSections(facts({ ...music, ...st })).flatMap((section) => section.rows ?? []);
  expect(rows({ role: 'host' }).map(({ title, choice }) => [title, choice?.isChosen, choice?.isOff])).toEqual(
    [
      ['Every device', false, false],
      ['This device', false, false],
      ['Ben · Galaxy Tab', true, true],
    ],
  );
  expect(rows({ role: 'guest' }).map(({ title, mark }) => [title, mark])).toEqual([
    ['Ben · Galaxy Tab', 'speaker.slash.fill'],
  ]);
  expect(rows({ kind: 'video' })).toEqual([]);
});
