/*
 * Plays random edits on two or three devices that share one server object, then checks that they
 * end up alike. A seed fixes the whole run. Beside the edits the test notes what was last said of
 * each heart, place and start choice, and compares the notes with the first device once all have
 * synced. At the end each device in turn makes a last change, which the others must take over.
 */
import { expect, test } from 'vitest';
import { SyncedDevice, type SyncServer } from '../../../tests/unit/syncedDevice';

const login = (username: string) => ({ username, password: 'secret' });
const CHANNELS = ['1', '2', '3', '4'];
const FILMS = ['a', 'b'];

/** The same numbers for the same seed. */
function randomFrom(seed: number) {
  let state = seed * 2654435761;
  const next = () => {
    state = Math.imul(state ^ (state >>> 15), state | 1);
    state ^= state + Math.imul(state ^ (state >>> 7), state | 61);
    return ((state ^ (state >>> 14)) >>> 0) / 4294967296;
  };
  // Of an empty list this is undefined in spite of the type; a device without providers is told by
  // that below.
  return { next, pick: <T>(list: readonly T[]): T => list[Math.floor(next() * list.length)] as T };
}

function syncAll(devices: readonly SyncedDevice[], server: SyncServer): void {
  // One round is too few: what the last device brings reaches the first only when that one syncs
  // again.
  for (let round = 0; round < 4; round++) for (const device of devices) device.sync(server);
}
function expectSame(devices: readonly SyncedDevice[], server: SyncServer): void {
  const [first, ...others] = devices;
  const compareAnew = () => {
    for (const device of devices) device.meta = { ...device.meta, agreedOn: null };
  };
  // One may still add the copy of a channel that another lacks.
  compareAnew();
  for (const device of devices) device.sync(server);
  for (const device of others) expect(device.shown).toEqual(first?.shown);
  compareAnew();
  expect(devices.map((device) => device.sync(server))).toEqual(devices.map(() => false));
}

// SEED=7 runs one again.
const seeds = process.env.SEED
  ? [Number(process.env.SEED)]
  : Array.from({ length: Number(process.env.SEEDS ?? 60) }, (_, seed) => seed);

test.each(seeds)(
  'devices that change apart come to the same state, and the last word counts: seed %i',
  (seed) => {
    // A state of 0 would stay 0 and give nothing but zeros, so seed 0 starts from 1.
    const { next, pick } = randomFrom(seed + 1);
    let time = 1.7e12;
    const isSkewed = seed % 3 === 0;
    const server: SyncServer = { prefs: {} };
    const devices = ['phone', 'tv', 'tablet'].slice(0, seed % 2 ? 3 : 2).map((name) => {
      // Up to an hour either way: 0.75 from the generator puts a clock 1,800,000 ms, half an hour,
      // ahead.
      const ahead = isSkewed ? Math.round((next() - 0.5) * 7_200_000) : 0;
      return new SyncedDevice(name, () => time + ahead);
    });
    let added = 0;
    /** What was said last of each thing. */
    const hearts = new Map<string, boolean>();
    const places = new Map<string, number | undefined>();
    let start: string | null = null;
    // Ids whose outcome the notes can't tell, and the word 'twins' once a shared login came up.
    const touched = new Set<string>();

    for (let step = 0; step < 60; step++) {
      time += 5000;
      const device = pick(devices);
      const { order } = device.local.providers;
      const id = pick(order);
      const act = next();
      // The limits rise, so a branch gets the gap to the one before it: adding 10 in 100, removing
      // 3. A device without providers can only add.
      if (act < 0.1 || !id) {
        const name = `p${++added}`;
        const isTwin = next() < 0.2;
        if (isTwin) touched.add('twins');
        device.add(name, login(isTwin ? 'twin' : name), { name: pick(['TV', 'tv ', name]) });
      } else if (act < 0.13) {
        device.remove(id);
        touched.add(id);
        if (start === id) start = null;
      } else if (act < 0.2) device.add(id, login(`${id}.${step}`), device.local.providers.providers[id]);
      else if (act < 0.25) device.providers({ order: [...order].reverse() });
      else if (act < 0.3) {
        // Chosen again, it is no change.
        if (device.local.providers.startWith !== id) start = id;
        device.providers({ startWith: id });
      } else if (act < 0.55) {
        const channel = pick(CHANNELS);
        device.heart(id, channel);
        // Read back from the device and not assumed, since the same call both sets and takes away
        // a heart.
        hearts.set(`${id} ${channel}`, device.local.lists[id]?.favourites.includes(channel) === true);
      } else if (act < 0.7) {
        const film = pick(FILMS);
        const place = () => device.local.vod[id]?.positions[`film:${film}`]?.position;
        const before = place();
        device.watch(id, film, next() < 0.3 ? 5 : 100 + step);
        if (place() !== before) places.set(`${id} film:${film}`, place());
        device.zap(id, pick(CHANNELS));
      } else if (act < 0.73) {
        // The server's answer was lost, or never came.
        device.meet(server.prefs);
      } else if (act < 0.76) {
        // Two write at the same time: one of them in vain.
        const prefs = device.meet(server.prefs);
        // This sync falls between the other device's reading and its writing, and the next line
        // overwrites what it stored.
        pick(devices).sync(server);
        server.prefs = prefs;
      } else if (act < 0.78) device.meet({});
      else if (act < 0.8) {
        // The server must have the logins before they go: it is where the device gets them back
        // from.
        device.sync(server);
        device.loseLogins();
      } else device.sync(server);
    }
    syncAll(devices, server);
    expectSame(devices, server);

    const [first] = devices;
    const shown = new Map(first?.shown.map((provider) => [provider.id, provider]));
    // With skewed clocks the later stamp need not be the later act, and twins move hearts to
    // another id.
    if (!isSkewed && !touched.has('twins')) {
      const left = (key: string) => !touched.has(key.split(' ')[0] ?? '');
      for (const [key, isHeart] of [...hearts].filter(([key]) => left(key))) {
        const [id = '', channel = ''] = key.split(' ');
        // The key stands on both sides so that a failure names it.
        expect([key, shown.get(id)?.favourites.includes(channel)]).toEqual([key, isHeart]);
      }
      for (const [key, position] of [...places].filter(([key]) => left(key))) {
        const [id = '', film = ''] = key.split(' ');
        expect([key, shown.get(id)?.positions[film]]).toEqual([key, position]);
      }
      if (start && !touched.has(start)) expect(shown.get(start)?.startsHere).toBe(true);
    }

    // Whatever their clocks say: who speaks last, having heard the others, is heard.
    for (const device of devices) {
      time += 1000;
      const id = device.local.providers.order.at(-1);
      if (!id) continue;
      device.heart(id, '1');
      device.watch(id, 'a', 5000 + (time % 1000));
      device.watch(id, 'b', device.local.vod[id]?.positions['film:b'] ? 5 : 500);
      device.zap(id, '2');
      device.providers({ order: [...device.local.providers.order].reverse() });
      device.look();
      // Taken before the others sync: they must come to this, not change it.
      const wanted = device.shown;
      syncAll(devices, server);
      expect(device.shown).toEqual(wanted);
      expectSame(devices, server);
    }
  },
);
