import type { RoomAdvert } from './advert';
import { shortName } from './people';
import type { FoundHost } from './records';
import type { SyncPlayGroup } from './serverGroups';

/** A session that can be joined, nearby or on the server. */
export type TogetherSessionRow = {
  key: string;
  hostName: string;
  title: string;
  /** Where it is. */
  tag: string;
  kind: 'video' | 'audio' | null;
  peerId: string | null;
  groupId: string | null;
  /** Found over Bluetooth. */
  ble: boolean;
};

type Server = { serverId: string | null | undefined; serverName: string | null | undefined };

const GROUP_OF = /^(.+)['’]s group$/i;
const plain = (name: string) => name.trim().toLowerCase();

/** A group that the app made carries its maker's name: "Ana's group". */
const makerOf = ({ name }: SyncPlayGroup) => plain(GROUP_OF.exec(name.trim())?.[1] ?? '');

function titleOf({ itemName, itemId, kind }: RoomAdvert): string {
  if (itemName) return itemName;
  if (itemId === 'room') return 'Picking something to play';
  return kind === 'audio' ? 'Music' : 'A video';
}

/** Rooms nearby first. Who hosts one and has a group on the server, too, shows once. */
export function mergeSessions(
  hosts: readonly FoundHost[],
  groups: readonly SyncPlayGroup[],
  { serverId, serverName }: Server,
  labelOf: (state: string) => string = (state) => state,
): TogetherSessionRow[] {
  const left = [...groups];
  const nearby = hosts.map(({ peerId, advert, via }): TogetherSessionRow => {
    const isHere = !!serverId && advert.serverId === serverId;
    const place = isHere ? left.findIndex((group) => makerOf(group) === plain(ownerOf(advert))) : -1;
    const [own] = place < 0 ? [] : left.splice(place, 1);
    return {
      key: `n:${peerId}`,
      hostName: advert.hostName,
      title: titleOf(advert),
      tag: 'Nearby',
      kind: advert.kind,
      peerId,
      groupId: own?.id ?? null,
      ble: via === 'ble',
    };
  });
  const onServer = left.map(
    ({ id, name, state, participants }): TogetherSessionRow => ({
      key: `g:${id}`,
      hostName: name,
      title: [labelOf(state), participants.join(', ')].filter(Boolean).join(' · '),
      tag: `On ${serverName || 'your server'}`,
      kind: null,
      peerId: null,
      groupId: id,
      ble: false,
    }),
  );
  return [...nearby, ...onServer];
}
const ownerOf = ({ hostName }: RoomAdvert) => shortName(hostName);

export const joinTransport = ({ peerId, groupId }: TogetherSessionRow): 'nearby' | 'server' | null =>
  peerId ? 'nearby' : groupId ? 'server' : null;

export type JoinOption = { id: 'nearby' | 'server'; title: string; detail: string };
type StartFacts = {
  serverName: string | null | undefined;
  /** Rooms nearby are possible here. */
  nearbyOn: boolean;
  /** Somebody is signed in, and the server's groups are offered. */
  signedIn: boolean;
  offline: boolean;
  /** What is to play is the signed-in server's. */
  onServer: boolean;
  /** Nothing is chosen yet. */
  room: boolean;
  downloaded: boolean;
};

/** Who can join a new session, and what is chosen at first. */
export function whoCanJoin(facts: StartFacts): { options: JoinOption[]; initial: JoinOption['id'] | null } {
  const server = facts.serverName || 'your server';
  const near: JoinOption = { id: 'nearby', title: 'People near you', detail: nearDetail(facts, server) };
  const anyone: JoinOption = {
    id: 'server',
    title: `Anyone on ${server}`,
    detail: `They join from anywhere and sign in to ${server}.`,
  };
  const hasServer = facts.signedIn && !facts.offline && facts.onServer;
  const options = [...(facts.nearbyOn ? [near] : []), ...(hasServer ? [anyone] : [])];
  const staysNear = facts.downloaded || facts.offline || facts.room || !hasServer;
  if (facts.nearbyOn && staysNear) return { options, initial: 'nearby' };
  return { options, initial: hasServer ? 'server' : null };
}

function nearDetail({ room, downloaded }: StartFacts, server: string): string {
  if (room)
    return `Same Wi-Fi or Bluetooth. Guests play their own download, ${server}, or a stream from you.`;
  return downloaded
    ? 'Same Wi-Fi or Bluetooth. No internet needed.'
    : `Same Wi-Fi or Bluetooth. Each guest needs the download, or a sign-in to ${server}.`;
}
