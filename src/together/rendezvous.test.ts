import { expect, test } from 'vitest';
import { fillRandom } from '@/platform/random';
import { GuestRendezvous } from './guestRendezvous';
import { HostRendezvous } from './hostRendezvous';
import type { Caps, RendezvousAction, RendezvousEvent } from './rendezvous';
import { decodeInfo, decodeRendezvous, encodeInfo, readBody } from './rendezvousWire';
import { generateKeyPair, utf8Length } from './sealedBox';

const random = (count: number) => fillRandom(new Uint8Array(count));
const phone = (name: string, canHotspot = true): Caps => ({
  name,
  platform: 'android',
  canHotspot,
  canJoinWifi: true,
  memberId: name,
});
const SESSION = '0a1b2c3d';
const KEY = '00112233445566778899';

/** Both sides, and all that they do, one after the other. `answers`: what the world says to an action. */
function meet(
  { host = phone('Ana'), guest = phone('Ben'), session = SESSION },
  answers: Partial<Record<RendezvousAction['type'], RendezvousEvent>> = {},
) {
  const log: string[] = [];
  const keys = () => ({ keyPair: generateKeyPair(random), random });
  const sides = {
    host: new HostRendezvous({ ...keys(), self: host, session: SESSION, rejoinKey: KEY }),
    guest: new GuestRendezvous({ ...keys(), self: guest, session, hostName: 'Ana' }),
  };
  const world: typeof answers = {
    askApproval: { type: 'APPROVE' },
    startHotspot: { type: 'HOTSPOT_READY', ssid: 'Harbour', password: 'wet' },
    joinWifi: { type: 'WIFI_JOINED' },
    needAddresses: { type: 'ADDRESSES', addrs: ['10.0.0.1'], port: 5000 },
    ...answers,
  };
  const run = (side: 'host' | 'guest', actions: RendezvousAction[]) => {
    for (const action of actions) {
      if (action.type === 'progress') log.push(`${side}: ${action.text}`);
      else if (action.type === 'fail') log.push(`${side} failed: ${action.message}`);
      else if (action.type === 'connect') log.push(`${action.addrs}:${action.port} ${action.rejoinKey}`);
      if (action.type === 'send') {
        const other = side === 'host' ? 'guest' : 'host';
        run(other, sides[other].handle({ type: 'MESSAGE', text: action.text }));
      }
      const event = world[action.type];
      if (event) run(side, sides[side].handle(event));
    }
  };
  run('host', sides.host.start());
  run('guest', sides.guest.start());
  return { log, sides, run };
}

test('the host makes the network, lets the guest in, and tells where it is', () => {
  const { log, sides, run } = meet({});
  expect(log).toContain(`10.0.0.1:5000 ${KEY}`);
  expect(log).toContain('guest: Joining the Wi-Fi “Harbour”…');
  for (const side of ['host', 'guest'] as const) run(side, sides[side].handle({ type: 'CONNECTED' }));
  expect(log.slice(-2)).toEqual(['host: Connected.', 'guest: Connected.']);
  expect(sides.host.handle({ type: 'TIMEOUT' })).toEqual([]);
});

test('the guest makes it where the host can’t', () => {
  const { log } = meet({ host: phone('Ana', false) });
  expect(log).toContain('host: Joining the Wi-Fi “Harbour”…');
  expect(log).toContain(`10.0.0.1:5000 ${KEY}`);
});

test.each<[string, Parameters<typeof meet>, string, string]>([
  [
    'nobody can make one',
    [{ host: phone('Ana', false), guest: phone('Ben', false) }],
    'guest failed: These devices cannot make a Wi-Fi link',
    'host failed: These devices cannot make a Wi-Fi link',
  ],
  [
    'declined',
    [{}, { askApproval: { type: 'DECLINE' } }],
    'guest failed: Ana did not let you in.',
    'host failed: You did not let Ben in.',
  ],
  [
    'no hotspot',
    [{}, { startHotspot: { type: 'HOTSPOT_FAILED' } }],
    "guest failed: Ana's phone cannot make a Wi-Fi link.",
    'host failed: This phone cannot make a Wi-Fi link.',
  ],
  [
    'a hotspot without a name',
    [{}, { startHotspot: { type: 'HOTSPOT_READY', ssid: '', password: '' } }],
    "guest failed: Ana's phone",
    'host failed: This phone',
  ],
  [
    'another room than was offered',
    [{ session: 'ffffffff' }],
    'guest failed: Ana sent a message that is not correct.',
    'host failed: Ben cannot read the messages of this device.',
  ],
])('%s', (_, sides, ...expected) => {
  const { log } = meet(...sides);
  for (const text of expected) expect(log.some((line) => line.startsWith(text))).toBe(true);
});

test('an offer fits into 200 bytes, and the host’s name comes first', () => {
  const info = { session: SESSION, kind: 'audio', canHotspot: true, canJoinWifi: false } as const;
  const write = (host: string, title: string) => {
    const text = encodeInfo({ ...info, host, title });
    expect(utf8Length(text)).toBeLessThanOrEqual(200);
    return decodeInfo(text);
  };
  expect(write('Ana', 'Vanta')).toEqual({ ...info, host: 'Ana', title: 'Vanta' });
  expect(write('a'.repeat(300), 'Vanta')).toMatchObject({ host: 'a'.repeat(142), title: '' });
  expect(write('Ana', '🎬'.repeat(60))?.title).toMatch(/^(🎬){34}$/u);
  expect(['{}', 'null', '[1]', 'x', `{"v":1,"s":"${'0'.repeat(300)}"}`].map(decodeInfo)).toEqual(
    Array(5).fill(null),
  );
});

test('strangers’ messages are read strictly', () => {
  const addr = (addrs: string[], port = 5000) => readBody('addr', { t: 'addr', addrs, port });
  expect(addr(['10.0.0.1'])).not.toBeNull();
  expect([addr([]), addr(['010.0.0.1']), addr(['evil.example']), addr(['10.0.0.1'], 0)]).toEqual(
    Array(4).fill(null),
  );
  const wifi = (ssid: string) => readBody('wifi', { t: 'wifi', ssid, password: '' }) !== null;
  expect([wifi('x'), wifi('x'.repeat(33)), wifi('€'.repeat(11)), wifi('')]).toEqual([
    true,
    false,
    false,
    false,
  ]);
  expect(decodeRendezvous('{"v":2,"t":"decline","reason":""}')).toBeNull();
  expect(decodeRendezvous(`{"v":1,"t":"decline","reason":"${'x'.repeat(201)}"}`)).toBeNull();
});
