import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { FoundHost, JoinRequest } from '@/together/records';
import { initialTogether, type SheetPlace, type TogetherState } from '@/together/store';
import type { Member, SharedItem } from '@/together/wire';
import type { Facts } from './facts';

// States of the sheet to look at, made up from beginning to end.

type Sample = { st: Partial<TogetherState>; facts?: Partial<Facts> };

const film: BaseItemDto = { Id: 'film', Name: 'Kestrel Hour', Type: 'Movie' };
const song: BaseItemDto = { Id: 'song', Name: 'Eleven Oranges', Type: 'Audio' };
const movie: SharedItem = { id: 'film', name: 'Kestrel Hour', type: 'Movie' };
const album: SharedItem = { id: 'song', name: 'Eleven Oranges', type: 'Audio', album: 'Departures' };

const at = (where: SheetPlace, item: BaseItemDto | null = null) => ({
  sheet: { open: true, where, item, seq: 0 },
});
const syncplay = (rest: Partial<TogetherState['syncplay']>) => ({
  mode: rest.group ? ('syncplay' as const) : ('none' as const),
  syncplay: { ...initialTogether.syncplay, ...rest },
});

const group = { id: 'group', name: "Ana's group", state: 'Playing', participants: ['Ana', 'Ben'] };
const other = { id: 'other', name: "Noor's group", state: 'Paused', participants: ['Noor'] };

const ben: Member = { id: 'ben', name: 'Ben · Galaxy Tab', local: true };
const noor: Member = { id: 'noor', name: 'Noor · Pixel 9', local: false, away: true };
const request: JoinRequest = {
  inviteId: 'invite',
  peerId: 'peer',
  name: 'Ida · Fairphone',
  have: false,
  code: true,
  ble: true,
  device: 'device',
  at: 0,
};
const hosting: Partial<TogetherState> = {
  role: 'host',
  phase: { name: 'hosting', sessionId: 'session' },
  item: movie,
  members: [ben, noor],
  joinCode: {
    link: 'quorvane://join?v=1&a=192.168.1.20,10.0.0.4&p=41000&s=session&k=key&n=Ana',
    short: 'K7QM-2XPD',
  },
};

const advert = { sessionId: 'session', hostName: 'Ana · Pixel 9', serverId: null };
const hosts: FoundHost[] = [
  {
    peerId: 'ana',
    via: 'network',
    advert: { ...advert, itemId: 'film', itemName: 'Kestrel Hour', kind: 'video' },
  },
  {
    peerId: 'ble:noor',
    via: 'ble',
    advert: {
      ...advert,
      hostName: 'Noor · Fairphone',
      itemId: 'song',
      itemName: 'Departures',
      kind: 'audio',
    },
  },
];

const reconnecting = (waitingForHost: boolean): TogetherState['phase'] => ({
  name: 'reconnecting',
  hostName: 'Ana · Pixel 9',
  sessionId: 'session',
  since: 0,
  waitingForHost,
});
const guest: Partial<TogetherState> = { role: 'guest', hostName: 'Ana · Pixel 9', source: 'stream' };
const looking: Partial<TogetherState> = { phase: { name: 'browsing' }, localNetwork: 'ok' };

export const samples: Readonly<Record<string, Sample>> = {
  'host-apple': {
    st: {
      ...hosting,
      requests: [request],
      visibleTo: [
        'Devices on “Harbour”',
        'Apple devices nearby, direct',
        'Phones and tablets nearby over Bluetooth',
      ],
    },
  },
  'host-android': {
    st: {
      ...hosting,
      hotspot: { ssid: 'DIRECT-qv-4821', password: 'm3kd8wq2pz' },
      visibleTo: ['Devices on “DIRECT-qv-4821”', 'Phones and tablets nearby over Bluetooth'],
      rendezvous: { text: 'Sending the Wi-Fi details to Ida…', failed: false },
      streamWarning: {
        tone: 'note',
        text: 'Guests on your hotspot should download the video first. Streaming from your phone works for 3 guests at most.',
      },
    },
  },
  guest: {
    st: {
      ...looking,
      ble: 'unauthorized',
      hosts,
      rejoin: {
        sessionId: 'session',
        key: 'key',
        epoch: 1,
        role: 'guest',
        hostName: 'Ana · Pixel 9',
        title: 'Kestrel Hour',
        kind: 'video',
        memberId: 'me',
        itemId: 'film',
        at: 0,
      },
    },
  },
  'guest-android': { st: { ...looking, ble: 'on' } },
  'joining-ble': {
    st: {
      ...guest,
      phase: { name: 'requesting', hostPeerId: 'ble:ana', hostName: 'Ana · Pixel 9' },
      rendezvous: { text: 'Joining the Wi-Fi of Ana…', failed: false },
    },
  },
  reconnecting: { st: { ...guest, kind: 'audio', item: album, phase: reconnecting(false), members: [ben] } },
  'waiting-host': { st: { ...guest, item: movie, phase: reconnecting(true) } },
  music: { st: { mode: 'none', ...at('music', song) }, facts: { playing: song } },

  friends: { st: { ...at('hub'), ...syncplay({ groups: [group, other] }) } },
  film: { st: { ...at('item', film), ...syncplay({}) } },
  refused: { st: { ...at('hub'), ...syncplay({ error: 'No access' }) } },
  group: {
    st: { ...syncplay({ group }), item: movie, sync: { offset: 3, rtt: 24, drift: 8 } },
    facts: { playing: film },
  },
  closed: { st: { ...syncplay({ group }), item: movie } },
  nothing: { st: syncplay({ group: { ...group, state: 'Idle', participants: ['Ana'] } }) },
};
