import { md5 } from '../ids';
import { TICKS } from '../model';
import type { ServerState } from '../state';

const DAY = 24 * 3600_000;

/** The devices that were there before: one that two people share, and one that nobody has used for long. */
const DEVICES: readonly [
  device: string,
  client: string,
  version: string,
  daysAgo: number,
  users: string[],
][] = [
  ['Den TV', 'Quorvane', '1.4.0', 0, ['admin', 'family']],
  ['Kitchen tablet', 'Quorvane', '1.3.2', 2, ['family']],
  ['Old laptop', 'Jellyfin Web', '10.10.7', 140, ['guest']],
];

/** What the seeded accounts did last: the devices they are signed in on, and what they played there. */
export const recall = ({ id, users, userData, library, tokens, admin }: ServerState) => {
  const told: { at: number; tell: (at: number) => void }[] = [];
  for (const user of users) {
    const devices = DEVICES.filter((device) => device[4].includes(user.name));
    for (const [item, { lastPlayed = 0, position }] of userData.touched(user.id)) {
      const played = library.get(item);
      if (!played || !lastPlayed || played.folder) continue;
      user.lastActivity = Math.max(user.lastActivity ?? 0, lastPlayed);
      const device = devices[lastPlayed % devices.length]?.[0] ?? '';
      const length = Math.round((position || played.runTicks || 0) / (TICKS / 1000));
      for (const begins of [true, false])
        told.push({
          at: begins ? lastPlayed - length : lastPlayed,
          tell: (at) => admin.activity.plays(user.id, played, device, begins, at),
        });
    }
    for (const [device, client, version, daysAgo] of devices) {
      const token = md5(`${id} ${device} ${user.name}`);
      const created = (users[0]?.lastActivity ?? 0) - daysAgo * DAY;
      tokens.set(token, { token, userId: user.id, device, deviceId: md5(device), client, version, created });
    }
  }
  for (const { at, tell } of told.sort((a, b) => a.at - b.at).slice(-240)) tell(at);
};
