import { clip, inOneLine } from './clip';
import { MAX_ID, PROTOCOL_VERSION } from './wire';

// What devices that look for rooms find of one: on a network as the facts that a service carries.

/** `epoch` counts the room's hosts. */
export type RoomAdvert = {
  sessionId: string;
  hostName: string;
  itemId: string;
  itemName: string;
  serverId: string | null;
  kind: 'video' | 'audio';
  epoch?: number;
  /** That whoever offers it was in the room: its id is no secret. */
  proof?: string;
};

const NO_MEDIA = 'room';

type RoomFacts = Omit<RoomAdvert, 'itemId' | 'itemName'> & { itemId: string | null; title: string };
export const roomAdvert = ({ itemId, title, ...facts }: RoomFacts): RoomAdvert => ({
  ...facts,
  itemId: itemId || NO_MEDIA,
  itemName: itemId ? title : '',
});

type BleInfo = { session: string; host: string; title: string; kind: RoomAdvert['kind'] };
/** Bluetooth has no room for an item's id. */
export const bleAdvert = ({ session, host, title, kind }: BleInfo): RoomAdvert => ({
  sessionId: session,
  hostName: host,
  itemId: title ? '' : NO_MEDIA,
  itemName: title,
  serverId: null,
  kind,
});

export const encodeAdvert = (advert: RoomAdvert): Record<string, string> => ({
  v: String(PROTOCOL_VERSION),
  s: advert.sessionId.slice(0, 36),
  h: clip(advert.hostName, 60),
  i: advert.itemId.slice(0, MAX_ID),
  n: clip(advert.itemName, 60),
  ...(advert.serverId && { sv: advert.serverId.slice(0, MAX_ID) }),
  ...(advert.kind === 'audio' && { k: 'a' }),
  ...(advert.epoch && { e: String(advert.epoch) }),
  ...(advert.proof && { p: advert.proof }),
});

export function decodeAdvert(txt: Record<string, string> | null | undefined): RoomAdvert | null {
  const { v, s, h, i, n, sv, k, e = '0', p } = txt ?? {};
  if (v !== String(PROTOCOL_VERSION) || !s || !i) return null;
  const epoch = Number(e);
  return {
    sessionId: s,
    hostName: inOneLine(h ?? 'Nearby device'),
    itemId: i,
    itemName: inOneLine(n ?? ''),
    serverId: sv ?? null,
    kind: k === 'a' ? 'audio' : 'video',
    epoch: Number.isInteger(epoch) && epoch >= 0 ? epoch : 0,
    ...(p && { proof: p }),
  };
}
