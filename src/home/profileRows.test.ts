import { expect, test } from 'vitest';
import { UNKNOWN_CONNECTION } from '@/net/connection';
import { togetherState } from '@/together/port';
import { type ActiveDownload, connectionPlace, downloadsDetail, roomPeople } from './profileRows';

test.each<[number, ActiveDownload[], string | null]>([
  [12, [], '12'],
  [0, [], null],
  [3, [{ done: 40, total: 100 }], '40%'],
  [0, [{ done: 130, total: 100 }], '100%'],
  [
    0,
    [
      { done: 50, total: 100 },
      { done: 25, total: 100 },
    ],
    '2 downloading · 37%',
  ],
  [0, [{ done: 50, total: 100 }, { done: 25 }], '2 downloading'],
])('%i downloads and %o under way read "%s"', (completed, active, text) => {
  expect(downloadsDetail(completed, active)).toBe(text);
});

test('a private network of its own counts before the kind of address', () => {
  const at = (url: string, kind: 'internal' | 'external') =>
    connectionPlace({ ...UNKNOWN_CONNECTION, status: 'connected', url, kind }).text;
  expect(at('http://100.101.102.103:8096', 'internal')).toBe('Tailscale');
  expect(at('http://192.168.1.5:8096', 'internal')).toBe('Home network');
  expect(at('https://media.example.com', 'external')).toBe('Internet');
});

test('a room counts this device, and as a guest its host', () => {
  const nearby = (name: 'hosting' | 'joined' | 'syncing' | 'browsing', others: number) =>
    roomPeople({ ...togetherState(), mode: 'nearby', phase: { name }, members: Array(others).fill(0) });
  expect([nearby('hosting', 2), nearby('joined', 0), nearby('syncing', 4), nearby('browsing', 0)]).toEqual([
    3,
    2,
    0,
    null,
  ]);
  expect(roomPeople({ ...togetherState(), mode: 'syncplay', syncplay: { group: { people: null } } })).toBe(0);
});
