import { expect, test } from 'vitest';
import {
  isIpv4,
  type JoinPayload,
  joinLink,
  keyMatches,
  parseJoinLink,
  parseShortCode,
  pickCodeAddress,
  shortCode,
  shortSession,
  wifiQr,
} from './joinCode';

const room: JoinPayload = {
  v: 1,
  addrs: ['192.168.1.20', '10.0.0.7'],
  port: 43_210,
  session: '0a1b2c3d',
  key: '00112233445566778899',
  name: 'Ana · Pixel',
};
const link = joinLink(room);

test('a link brings back the room, whatever the name', () => {
  expect(parseJoinLink(link)).toEqual(room);
  const long = joinLink({ ...room, name: '✨🎬'.repeat(30) });
  expect(long.length).toBeLessThanOrEqual(300);
  expect(parseJoinLink(long)?.name).toMatch(/^✨🎬/);
  expect(parseJoinLink(joinLink({ ...room, name: 'half \ud83c' }))?.name).toBe('half \ufffd');
  expect(parseJoinLink(joinLink({ ...room, name: ' ' }))).toEqual({ ...room, name: undefined });
  expect(() => joinLink({ ...room, addrs: [] })).toThrow('invalid payload');
});

test.each([
  [link.replace('quorvane://join', ' QUORVANE:///JOIN'), true],
  [`${link}&&x=1&#n=2`, true],
  [link.replace(',', '%2C'), true],
  [`${link}&p=1`, false],
  [`${link}&=1`, false],
  [`${link}&x`, false],
  [`${link}&x=%E0%A4`, false],
  [link.replace('p=43210', 'p=0'), false],
  [link.replace('p=43210', 'p=65536'), false],
  [link.replace('p=43210', 'p=080'), false],
  [link.replace('a=192', 'a=,192'), false],
  [link.replace('a=192', 'a=010'), false],
  [link.replace('s=0a', 's=0A'), false],
  [link.replace('v=1', 'v=2'), false],
  ['quorvane://join#abc', false],
  [link.padEnd(600, '&'), false],
])('a link as it may arrive: %s', (text, isRead) => {
  expect(parseJoinLink(text) !== null).toBe(isRead);
});

test('a short code is typed as it is seen', () => {
  const code = shortCode(room);
  expect(code).toMatch(/^(\w{4}-){4}\w$/);
  const read = { addr: '192.168.1.20', port: 43_210, keyPrefix: '00112233' };
  const asTyped = code.toLowerCase().replaceAll('-', ' ').replaceAll('1', 'l').replaceAll('0', 'o');
  expect([parseShortCode(code), parseShortCode(asTyped)]).toEqual([read, read]);
  expect(parseShortCode(code.replace(/.$/, (last) => (last === '7' ? '8' : '7')))).toBeNull();
  expect(parseShortCode(`${code}0`)).toBeNull();
  expect(parseShortCode(code.replace(/^./, 'U'))).toBeNull();
  // The check letter of 0, 1, 2 … 15 is 8.
  expect(parseShortCode('0123-4567-89AB-CDEF-8')).not.toBeNull();
});

test('a key is taken whole or by its beginning', () => {
  const takes = (it?: string) => keyMatches(it, room.key);
  expect([takes(room.key), takes('00112233')]).toEqual([true, true]);
  expect([takes('0011223'), takes('00112234'), takes(''), takes(undefined)]).toEqual(Array(4).fill(false));
  expect(keyMatches(room.key, null)).toBe(false);
});

test('addresses, networks and sessions in short', () => {
  const found = pickCodeAddress([
    { address: '127.0.0.1', kind: 'other' },
    { address: 'fe80::1', kind: 'wifi' },
    { address: '10.0.0.2', kind: 'ethernet' },
    { address: '10.0.0.1', kind: 'wifi' },
    { address: '10.0.0.1', kind: 'hotspot' },
    { address: '10.0.0.3', kind: 'hotspot' },
  ]);
  expect(found.map(({ address }) => address)).toEqual(['10.0.0.3', '10.0.0.1', '10.0.0.2']);
  expect(['1.2.3.4', '01.2.3.4', '1.2.3', '1.2.3.256', '1.2.3.4 '].map(isIpv4)).toEqual([
    true,
    false,
    false,
    false,
    false,
  ]);
  expect(wifiQr('a;b')).toBe('WIFI:T:nopass;S:a\\;b;;');
  expect(wifiQr('Home', 'x:"y')).toBe('WIFI:T:WPA;S:Home;P:x\\:\\"y;;');
  expect(shortSession('0A1B2C3D-4e5f-4aaa-8bbb-0123456789ab')).toBe('0a1b2c3d');
});
