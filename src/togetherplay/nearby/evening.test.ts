import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { roomLabel } from '@/together/labels';
import type { RejoinRecord } from '@/together/records';
import { chance } from '../../../sandbox/seed/random';
import { FILMS, join, later, type Neighbour, neighbour, standing } from '../../../tests/unit/neighbour';
import { Street } from '../../../tests/unit/street';

vi.mock('expo-router', () => ({ router: { navigate() {}, canGoBack: () => true, back() {}, replace() {} } }));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());
const SEEDS = (process.env.NEARBY_SEEDS ?? '1,2,3').split(',');

/** What somebody does, or what happens to him. */
const DEEDS: Record<string, (who: Neighbour, street: Street) => unknown> = {
  cut: ({ device }, street) => street.cut(device),
  'cut all'(_, street) {
    for (const device of street.phones) street.cut(device);
  },
  async walk({ device }, { luck }) {
    device.walk('street');
    await later(luck.whole(500, 40_000));
    device.walk('home');
  },
  jump: ({ press }, { luck }) => press({ action: 'seek', position: luck.whole(10, 5000) }),
  rate: ({ press }, { luck }) => press({ action: 'rate', rate: luck.pick([0.75, 1, 1.25]) }),
  async pause({ press }, { luck }) {
    press({ action: 'pause' });
    await later(luck.whole(100, 3000));
    press({ action: 'play' });
  },
  pick: ({ play }, { luck }) => play(luck.pick(FILMS)),
  async close({ close, play, shows }, { luck }) {
    const film = FILMS.find(({ Id }) => Id === shows());
    await close();
    await later(luck.whole(0, 9000));
    play(film);
  },
  async break({ breakOff, mend }, { luck }) {
    breakOff();
    await later(luck.whole(0, 15_000));
    mend();
  },
};

test.each(SEEDS)(
  'a long evening of broken links, other films and people who walk away, seed %s',
  async (seed) => {
    const street = new Street(chance(seed));
    const { luck } = street;
    const all = [
      await neighbour(street, true),
      await neighbour(street, true),
      await neighbour(street, false),
    ];
    const [host, ...guests] = all as [Neighbour, ...Neighbour[]];
    await host.app.openRoom({ adopt: false });
    host.play();
    await later(5000);
    for (const guest of guests) await join(host, guest);
    const log: string[] = [];
    for (let step = 0; step < 60; step++) {
      const who = luck.pick(all);
      const deed = luck.pick(Object.keys(DEEDS));
      log.push(`${all.indexOf(who)} ${deed}`);
      await DEEDS[deed]?.(who, street);
      await later(45_000);
      const last = log.slice(-4).join(', ');
      expect(new Set(all.map(({ shows }) => shows())).size, last).toBe(1);
      expect(standing(all).toSorted(), last).toEqual(['hosting', 'joined', 'joined']);
    }
  },
  60_000,
);

test('a host who stays away: who has nothing of the film is told so after two minutes', async () => {
  const street = new Street(chance('gone'));
  const [host, guest] = [await neighbour(street, true), await neighbour(street, false)];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  await join(host, guest);
  expect(standing([host, guest])).toEqual(['hosting', 'joined']);
  host.device.walk('away');
  await later(60_000);
  expect(guest.state().phase).toMatchObject({ name: 'reconnecting', waitingForHost: true });
  expect(guest.place()).not.toBeNull();
  await later(75_000);
  expect([guest.state().mode, guest.toast(), guest.place()]).toEqual([
    'none',
    expect.stringMatching(/^The connection to .* was lost\.$/),
    null,
  ]);

  // The host never noticed more than an empty room.
  expect(host.state().phase.name).toBe('hosting');
  host.device.walk('home');
  await join(host, guest);
  expect(standing([host, guest])).toEqual(['hosting', 'joined']);
  void host.app.stopAll();
  await later(1000);
  expect([guest.state().mode, guest.toast()]).toEqual(['none', expect.stringMatching(/ended the session/)]);
  expect(host.place()).not.toBeNull();
});

test('while the host is gone a guest can still pause and jump, and is in step again with him', async () => {
  const street = new Street(chance('alone'));
  const [host, guest] = [await neighbour(street, true), await neighbour(street, false)];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  await join(host, guest);
  await host.app.setOnlyHostControls(true);
  await later(1000);
  host.device.walk('away');
  await later(3000);
  guest.press({ action: 'pause' });
  await later(10_000);
  expect(guest.place()).toBeNull();
  guest.press({ action: 'seek', position: 500 });
  guest.press({ action: 'play' });
  await later(10_000);
  expect(guest.place()).toBeCloseTo(510, 0);
  host.device.walk('home');
  await later(20_000);
  expect(standing([host, guest])).toEqual(['hosting', 'joined']);
});

test('a guest whose film breaks off holds up nobody, and is with the others again once it plays', async () => {
  const street = new Street(chance('broken'));
  const [host, guest] = [await neighbour(street, true), await neighbour(street, false)];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  await join(host, guest);
  guest.breakOff();
  await later(4000);
  expect([host.place(), guest.place()]).toEqual([expect.any(Number), null]);
  expect(host.state().members).toMatchObject([{ noMedia: true }]);
  guest.mend();
  await later(10_000);
  expect(standing([host, guest])).toEqual(['hosting', 'joined']);
  expect(host.state().members[0]?.noMedia).toBeUndefined();
});

test('when the film of the host breaks off everyone waits, and goes on with him', async () => {
  const street = new Street(chance('host'));
  const [host, guest] = [await neighbour(street, true), await neighbour(street, true)];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  await join(host, guest);
  host.breakOff();
  await later(4000);
  expect([host.place(), guest.place(), guest.state().waiting]).toEqual([null, null, true]);
  host.mend();
  await later(10_000);
  expect(standing([host, guest])).toEqual(['hosting', 'joined']);

  // Who pauses meanwhile finds it paused.
  host.breakOff();
  await later(1000);
  guest.press({ action: 'pause' });
  host.mend();
  await later(40_000);
  expect([host.place(), guest.place()]).toEqual([null, null]);
});

test.each(['close', 'tune'] as const)('a host has nothing more for the others: %s', async (leaves) => {
  const street = new Street(chance(leaves));
  const [host, guest] = [await neighbour(street, true), await neighbour(street, false)];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  await join(host, guest);
  const labels = () => [host, guest].map(({ state }) => roomLabel(state()));
  expect(labels()).toEqual(['Together · vanta · 2 people', 'Together · vanta · 2 people']);
  await host[leaves]();
  await later(6000);
  expect(labels()).toEqual([
    'Together · 2 people · Pick something to play',
    expect.stringMatching(/^Together · Waiting for .* to pick something$/),
  ]);
});

test('who was in the room before the app was ended comes back without being asked about', async () => {
  const street = new Street(chance('back'));
  const [host, guest] = [await neighbour(street, true), await neighbour(street, true)];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  await join(host, guest);
  const { phase } = host.state();
  const last: RejoinRecord = {
    sessionId: 'sessionId' in phase ? phase.sessionId : '',
    key: guest.key(),
    role: 'guest',
    hostName: 'Ana',
    title: 'Vanta',
    kind: 'video',
    memberId: 'again',
    itemId: 'vanta',
    epoch: 0,
    at: Date.now(),
  };
  const again = await neighbour(street, true);
  again.remember(last);
  await again.app.rejoin();
  await later(8000);
  expect(standing([host, guest, again])).toEqual(['hosting', 'joined', 'joined']);
  expect(host.state().requests).toEqual([]);
});

test.each([
  ['who still watch', false],
  ['one of whom takes over just then', true],
])('a host whose app was ended goes on with the film, for those %s', async (_, hasFilm) => {
  const street = new Street(chance('resume'));
  const host = await neighbour(street, true);
  const guests = [await neighbour(street, hasFilm), await neighbour(street, false)];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  for (const guest of guests) await join(host, guest);
  const { phase } = host.state();
  const key = host.key();
  host.device.walk('nowhere');
  host.device.stopAll();
  const again = await neighbour(street, true);
  again.remember({
    sessionId: 'sessionId' in phase ? phase.sessionId : '',
    key,
    role: 'host',
    hostName: 'Ana',
    title: 'Vanta',
    kind: 'video',
    memberId: 'host',
    itemId: 'vanta',
    epoch: 0,
    at: Date.now(),
  });
  await later(1300);
  void again.app.rejoin();
  await later(25_000);
  expect(standing([again, ...guests]).toSorted()).toEqual(['hosting', 'joined', 'joined']);
});

test('the code of another room leads there, out of the one that this device is in', async () => {
  const street = new Street(chance('code'));
  const [ana, ben, lea] = [
    await neighbour(street, true),
    await neighbour(street, true),
    await neighbour(street, true),
  ];
  for (const host of [ana, ben]) {
    await host.app.openRoom({ adopt: false });
    host.play();
  }
  await later(5000);
  ben.device.walk('garden');
  await join(ana, lea);
  ben.device.walk('home');
  const follow = async (guest: Neighbour, host: Neighbour) => {
    void guest.app.joinWithCode(host.state().joinCode?.short ?? '');
    await later(2000);
    await host.app.respond(host.state().requests[0]?.inviteId ?? '', true);
    await later(3000);
  };
  expect(await lea.app.joinWithCode('0000')).toBe(false);
  expect(standing([ana, lea])).toEqual(['hosting', 'joined']);
  await follow(lea, ben);
  expect([standing([ben, lea]), ana.state().members]).toEqual([['hosting', 'joined'], []]);
  // A host leaves his own room, and its film plays on for him until he is let in.
  await follow(ana, ben);
  expect(standing([ben, lea, ana])).toEqual(['hosting', 'joined', 'joined']);
  expect(ben.state().members).toHaveLength(2);
});
