import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { encodeLink } from '@/together/wire';
import { chance } from '../../../sandbox/seed/random';
import { FILMS, join, later, type Neighbour, neighbour, standing } from '../../../tests/unit/neighbour';
import { Street } from '../../../tests/unit/street';

vi.mock('expo-router', () => ({ router: { navigate() {}, canGoBack: () => true, back() {}, replace() {} } }));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A room with a phone for each of these; the first one hosts. */
async function room(street: Street, haveFilms: readonly boolean[]) {
  const all: Neighbour[] = [];
  for (const hasFilms of haveFilms) all.push(await neighbour(street, hasFilms));
  const [host, ...guests] = all as [Neighbour, ...Neighbour[]];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  for (const guest of guests) await join(host, guest);
  return all;
}

test.each([1, 12])('a network torn for %i minutes leaves two rooms, and whole again one', async (minutes) => {
  const street = new Street(chance('torn'));
  const all = await room(street, [true, true, false, true, true, false]);
  const [here, there] = [all.slice(0, 3), all.slice(3)];
  street.tear(there.map(({ device }) => device));
  await later(minutes * 60_000);
  expect([here, there].map(standing)).toEqual([
    ['hosting', 'joined', 'joined'],
    ['hosting', 'joined', 'joined'],
  ]);
  there[0]?.press({ action: 'seek', position: 5000 });
  await later(2000);
  for (const { jumped } of all) jumped();

  street.mend();
  await later(40_000);
  expect(standing(all)).toEqual(['joined', 'joined', 'joined', 'hosting', 'joined', 'joined']);
  expect(all.map(({ jumped }) => jumped())).toEqual([1, 1, 1, 0, 0, 0]);
});

test.each(['1', '2'])('torn again and again, into up to three parts, seed %s', async (seed) => {
  const street = new Street(chance(seed));
  const { luck } = street;
  const all = await room(street, [true, true, true, true, true]);
  for (let round = 0; round < 12; round++) {
    for (const part of [1, 2])
      street.tear(
        all.flatMap(({ device }) => (luck.whole(0, 2) === part ? device : [])),
        `part ${part}`,
      );
    await later(luck.pick([3000, 8000, 20_000, 60_000, 900_000]));
    luck.pick(all).press({ action: 'seek', position: luck.whole(10, 5000) });
    if (luck.whole(0, 1)) luck.pick(all).play(luck.pick(FILMS));
    await later(2000);
    for (const { jumped } of all) jumped();
    street.mend();
    await later(80_000);
    expect(standing(all).toSorted(), `${round}`).toEqual(['hosting', 'joined', 'joined', 'joined', 'joined']);
    expect(Math.max(...all.map(({ jumped }) => jumped())), `${round}`).toBeLessThan(2);
  }
});

test('a stranger who offers a room of the same session gets neither its members nor its key', async () => {
  const street = new Street(chance('stranger'));
  const [host, guest, walker] = (await room(street, [true, true, false])) as [
    Neighbour,
    Neighbour,
    Neighbour,
  ];
  const stranger = street.phone();
  const heard: string[] = [];
  stranger.addListener('onFrame', ({ socketId, text }) => {
    heard.push(text);
    stranger.send([socketId], encodeLink({ t: 'accept' }));
  });
  stranger.listen();
  stranger.say('a room', 1000, { ...host.device.room?.text, h: 'Eve', e: '9' });
  // A host who misses somebody looks whether he has found another one.
  walker.device.walk('street');
  await later(60_000);
  expect(standing([host, guest])).toEqual(['hosting', 'joined']);
  walker.device.walk('home');
  street.cut(guest.device);
  await later(20_000);
  expect(standing([host, guest, walker])).toEqual(['hosting', 'joined', 'joined']);
  expect(heard).toEqual([]);
});
