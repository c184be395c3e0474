import { expect, test } from 'vitest';
import { controlSetting, playForEveryone, roomLabel, sessionHeadline } from './labels';
import { mergeSessions, whoCanJoin } from './sessions';
import { initialTogether, type TogetherState } from './store';

const item = { id: 'i', name: 'Song', type: 'Audio', album: 'Blue' };
const member = { id: 'm', name: 'Ben', local: false };
const asks = (name: string) => ({ name }) as TogetherState['requests'][number];
const group = { id: 'g', name: 'Ana', state: 'Playing', participants: ['Ana', 'Ben'] };
const inGroup = (more: Partial<TogetherState> = {}, stale = false): Partial<TogetherState> => ({
  mode: 'syncplay',
  syncplay: { ...initialTogether.syncplay, group: { ...group, stale } },
  ...more,
});
const hosting = { mode: 'nearby', role: 'host', phase: { name: 'hosting', sessionId: 's' } } as const;
const guest = {
  mode: 'nearby',
  role: 'guest',
  hostName: 'Lea · Pixel',
  phase: { name: 'joined', hostPeerId: 'p', hostName: 'Lea · Pixel', sessionId: 's' },
} as const;

test.each<[Partial<TogetherState>, string | null]>([
  [{}, null],
  [inGroup({ item }), 'Together · Blue · 2 people'],
  [inGroup({ item, waiting: true }), 'Together · Blue · Waiting for everyone'],
  [inGroup({ item }, true), 'Together · Blue'],
  [inGroup({}, true), 'Together · Pick something to play'],
  [hosting, 'Together · 1 person · Pick something to play'],
  [{ ...hosting, requests: [asks('Ben · Pixel')] }, 'Together · Ben wants to join'],
  [{ ...hosting, requests: [asks('a'), asks('b'), asks('c')] }, 'Together · 3 want to join'],
  [{ ...hosting, members: [{ ...member, away: true }] }, 'Together · Reconnecting…'],
  [{ ...guest, item, members: [member] }, 'Together · Blue · 3 people'],
  [guest, 'Together · Waiting for Lea to pick something'],
])('the room bar: %#', (state, label) => expect(roomLabel({ ...initialTogether, ...state })).toBe(label));

test('who controls, and who may pick', () => {
  const all = (state: Partial<TogetherState>) => {
    const whole = { ...initialTogether, ...state };
    return [sessionHeadline(whole, 'Den'), controlSetting(whole)?.kind, playForEveryone(whole)?.label];
  };
  expect(all({})).toEqual([null, undefined, undefined]);
  expect(all(inGroup())).toEqual(['On Den · from anywhere', 'server', 'Play for everyone']);
  expect(all(hosting)).toEqual(['Nearby · 1 person', 'switch', 'Play for everyone']);
  expect(all({ ...guest, onlyHostControls: true })).toEqual([
    'Nearby · 2 people',
    'shown',
    'Only the host picks',
  ]);
});

test("a host's own group on the server shows once", () => {
  const advert = {
    sessionId: 's',
    hostName: 'Ana · Pixel',
    itemId: 'room',
    itemName: '',
    serverId: 'den',
    kind: 'video',
  } as const;
  const hosts = [{ peerId: 'p', advert, via: 'network' as const }];
  const groups = [
    { ...group, id: 'g1', name: 'ANA’s group' },
    { ...group, id: 'g2', name: "Ana's group" },
  ];
  const rows = (serverId: string | null) =>
    mergeSessions(hosts, groups, { serverId, serverName: null }).map(({ key, groupId, title }) => [
      key,
      groupId,
      title,
    ]);
  expect(rows('den')).toEqual([
    ['n:p', 'g1', 'Picking something to play'],
    ['g:g2', 'g2', 'Playing · Ana, Ben'],
  ]);
  expect(rows(null)).toHaveLength(3);
});

test('who can join what is to begin', () => {
  const facts = {
    serverName: 'Den',
    nearbyOn: true,
    signedIn: true,
    offline: false,
    onServer: true,
    room: false,
    downloaded: false,
  };
  const told = (more: Partial<typeof facts>) => {
    const { options, initial } = whoCanJoin({ ...facts, ...more });
    return `${options.map(({ id }) => id).join()} ${initial}`;
  };
  expect([
    told({}),
    told({ downloaded: true }),
    told({ offline: true }),
    told({ nearbyOn: false, onServer: false }),
  ]).toEqual(['nearby,server server', 'nearby,server nearby', 'nearby nearby', ' null']);
});
