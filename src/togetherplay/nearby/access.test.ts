import { beforeEach, expect, test } from 'vitest';
import { useDownloadsStore } from '@/downloads/store';
import type { TogetherNative } from '@/together/native';
import { NearbyLink } from '@/together/peerLinks';
import { initialTogether, setTogether, togetherState } from '@/together/store';
import { realTimers } from '@/together/timers';
import { encode, encodeLink, type JoinContext } from '@/together/wire';
import { savedRecord } from '../../../tests/unit/downloads';
import type { Common } from './common';
import { HostShares } from './hostShares';
import { RoomAccess } from './roomAccess';
import { chooseSource, sharedAddress } from './sources';

const SESSION_KEY = 'aaaaaaaaaaaaaaaaaaaa';
const CODE_KEY = 'bbbbbbbbbbbbbbbbbbbb';

/** A host's side of its links. What it says to a device is kept, and what it takes for a message. */
function host() {
  const listeners = new Map<string, (event: never) => void>();
  const said = new Map<string, string[]>();
  const taken: string[] = [];
  const native = {
    on: (name: string, listener: (event: never) => void) => listeners.set(name, listener),
    send: (ids: string[], text: string) => {
      for (const id of ids) said.set(id, [...(said.get(id) ?? []), JSON.parse(text).l ?? text]);
    },
    close: (id: string) => said.set(id, [...(said.get(id) ?? []), 'closed']),
  } as unknown as TogetherNative;
  const link = new NearbyLink(native, realTimers, {
    knock: (peerId, context) => access.knock(peerId, context),
    peerUp: (peerId, context) => context && access.cameIn(peerId, context),
    peerDown: (peerId) => access.forget(peerId),
    message: (peerId, { t }) => taken.push(`${peerId} ${t}`),
  });
  const time = { now: () => Date.now(), timers: realTimers };
  const common = { native, link, time } as unknown as Common;
  const access = new RoomAccess(common, { session: SESSION_KEY, code: CODE_KEY }, () => 0);
  const hear = (socketId: string, text: string) =>
    listeners.get('onFrame')?.({ socketId, text, receivedAt: 0 } as never);
  /** Gives what the host answered at once. */
  const knock = (socketId: string, context: Partial<JoinContext>) => {
    listeners.get('onSocketOpen')?.({ socketId, inbound: true } as never);
    hear(socketId, encode({ t: 'leave' }));
    hear(socketId, encodeLink({ t: 'join', ctx: { v: 1, name: socketId, have: false, ...context } }));
    hear(socketId, encode({ t: 'ping', id: 1, t0: 0 }));
    return said.get(socketId)?.[0];
  };
  return { access, knock, hear, taken, said };
}

beforeEach(() => setTogether(initialTogether));

test('nobody is heard before the host let him in, unless he was in the room', () => {
  const { access, knock, taken, said } = host();
  expect(knock('stranger', {})).toBeUndefined();
  expect(knock('code', { key: CODE_KEY })).toBeUndefined();
  expect(knock('short', { key: CODE_KEY.slice(0, 8) })).toBeUndefined();
  expect(knock('half', { key: SESSION_KEY.slice(0, 8) })).toBeUndefined();
  expect(togetherState().requests.map(({ name, code }) => [name, code])).toEqual([
    ['stranger', false],
    ['code', true],
    ['short', true],
    ['half', false],
  ]);
  expect(taken).toEqual([]);
  expect(knock('member', { key: SESSION_KEY, memberId: 'm' })).toBe('accept');
  access.respond('code', true);
  access.respond('stranger', false);
  expect([said.get('code'), said.get('stranger')]).toEqual([['accept'], ['decline']]);
  expect(taken).toEqual(['member ping']);
});

test('who talks on and on before he is let in is hung up on', () => {
  const { knock, hear, said } = host();
  knock('eve', {});
  knock('ben', {});
  for (let line = 0; line < 30; line++) hear('eve', '{}');
  expect([said.get('eve'), togetherState().requests.map(({ name }) => name)]).toEqual([['closed'], ['ben']]);
});

test('who was removed is asked about again, who was blocked never', () => {
  const { access, knock } = host();
  const back = { key: SESSION_KEY, memberId: 'm', device: 'd'.repeat(32) };
  knock('first', back);
  access.remove('m', false);
  expect([knock('second', back), togetherState().requests.length]).toEqual([undefined, 1]);
  access.remove('m', true);
  expect(knock('third', { ...back, memberId: 'other' })).toBe('decline');
});

test('long names are cut, those of several lines are one, and endless ones aren’t read at all', () => {
  const { knock } = host();
  knock('a', { name: 'x'.repeat(500) });
  knock('b', { name: 'x'.repeat(9000) });
  knock('c', { name: 'Ben\n\n\u202eis let in' });
  expect(togetherState().requests.map(({ name }) => name)).toEqual(['x'.repeat(100), 'Ben is let in']);
});

test('a room shares what was downloaded, under paths that nobody can guess', () => {
  const film = { Id: 'vanta', Name: 'Vanta', Type: 'Movie' as const, RunTimeTicks: 1e9 };
  const records = {
    vanta: savedRecord(film, { mediaFile: 'media.MKV', images: { primary: 'poster' } }),
    half: savedRecord({ ...film, Id: 'half' }, { state: 'downloading' }),
  };
  useDownloadsStore.setState({ records });
  const shared: string[] = [];
  const open = (byte: number) =>
    new HostShares({
      randomBytes: (count) => new Uint8Array(count).fill(byte),
      shareFile: (path, _, type) => shared.push(`${path} ${type}`),
      setPace: (path, pace) => shared.push(`${path} ${pace}`),
    });
  const shares = open(1);
  const token = '01'.repeat(12);
  expect([shares.mediaPath('vanta'), shares.mediaPath('vanta'), shares.artPath('vanta')]).toEqual([
    `/${token}/1.MKV`,
    `/${token}/1.MKV`,
    `/${token}/a2.jpg`,
  ]);
  expect(shared).toEqual([
    `/${token}/1.MKV video/x-matroska`,
    `/${token}/1.MKV 10`,
    `/${token}/a2.jpg image/jpeg`,
  ]);
  expect([shares.mediaPath('half'), shares.mediaPath('../x'), open(2).mediaPath('vanta', 'barn')]).toEqual([
    null,
    null,
    null,
  ]);
  const own = { ...film, id: 'vanta', name: 'Vanta', type: 'Movie' };
  expect(chooseSource({ ...own, serverId: 'den' }, { stream: 'http://h/f', isReachable: true })).toBe(
    'local',
  );
  expect(chooseSource({ ...own, serverId: 'barn' }, { stream: 'http://h/f', isReachable: true })).toBe(
    'stream',
  );
  expect(chooseSource({ ...own, serverId: 'barn' }, { stream: null, isReachable: true })).toBeNull();
});

test('what a host names as its file lies on the host', () => {
  const base = 'http://10.0.0.1:4000';
  expect(sharedAddress(base, '/t/1.mp4')).toBe(`${base}/t/1.mp4`);
  for (const path of ['@evil.example/x', '.evil.example', '', null, undefined])
    expect(sharedAddress(base, path)).toBeNull();
});
