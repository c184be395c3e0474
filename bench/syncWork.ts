import type { CustomPrefs } from '@/api/prefs';
import { MAX_FAVOURITES, MAX_RECENTS } from '@/iptv/lists';
import { dictionary } from '@/iptv/records';
import { SyncedDevice } from '../tests/unit/syncedDevice';
import { median, type Row } from './row';

const PROVIDERS = 5;
const FILMS = 100;
const TIMES = 9;

let time = 1.7e12;

/** A phone with as much as it may keep. */
function fullDevice(): SyncedDevice {
  const device = new SyncedDevice('phone', () => ++time);
  for (let provider = 0; provider < PROVIDERS; provider++) {
    const id = `provider-${provider}`;
    const ids = Array.from({ length: MAX_FAVOURITES }, (_, at) => String(10_000 * provider + at));
    const snaps = ids.map((channel) => ({
      id: channel,
      name: `Channel ${channel} HD`,
      group: 'Sport and more',
      logo: `http://logos.example.com/images/${channel}.png`,
      number: Number(channel),
      epgId: `channel${channel}.example`,
      streamId: Number(channel),
    }));
    const lists = {
      schemaVersion: 2,
      favourites: ids,
      recents: ids.slice(0, MAX_RECENTS).map((channel, at) => ({ id: channel, at: time - at })),
      snaps: dictionary(Object.fromEntries(snaps.map((snap) => [snap.id, snap]))),
    };
    device.local = { ...device.local, lists: dictionary(device.local.lists, { [id]: lists }) };
    device.add(id, { username: id, password: 'secret' });
    for (let film = 0; film < FILMS; film++) device.watch(id, String(film), 600 + film);
  }
  return device;
}

function timed(run: () => unknown, prepare: () => void = () => {}): number {
  const took = Array.from({ length: TIMES }, () => {
    prepare();
    const began = performance.now();
    run();
    return performance.now() - began;
  });
  return Math.round(median(took));
}

const row = (name: string, value: number, note: string): Row => ({ name, value, unit: 'ms', note });

export function measure(): Row[] {
  const phone = fullDevice();
  const tv = new SyncedDevice('tv', () => ++time);
  let prefs: CustomPrefs = phone.meet({});
  prefs = tv.meet(prefs);
  prefs = phone.meet(prefs);
  const size = Object.values(prefs).join('').length;
  if (phone.meet(prefs) !== prefs) throw new Error('Two devices that agree have nothing to write');
  const what = `${PROVIDERS} full providers, ${(size / 1e6).toFixed(1)} MB`;
  return [
    row(
      'Sync: a look that finds nothing new',
      timed(() => phone.meet(prefs)),
      `${what}; wished: below 100`,
    ),
    row(
      'Sync: a look with a new favourite',
      timed(
        () => {
          prefs = phone.meet(prefs);
        },
        () => phone.heart('provider-1', 'new'),
      ),
      'the same, and written',
    ),
    row(
      'Sync: noting a change',
      timed(() => phone.heart('provider-2', 'new')),
      'some seconds after it was made',
    ),
  ];
}
