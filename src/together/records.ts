import type { RoomAdvert } from './advert';

// What the store holds of a nearby session.

/** Someone who wants to come in. */
export type JoinRequest = {
  inviteId: string;
  peerId: string;
  name: string;
  /** Has the title downloaded. */
  have: boolean;
  /** Came with the room's code. */
  code?: boolean;
  /** Came over Bluetooth. */
  ble?: boolean;
  /** Names the device, so that it can be blocked. */
  device: string;
  /** By the clock that never jumps. */
  at: number;
};

export type FoundHost = { peerId: string; advert: RoomAdvert; via: 'network' | 'ble' };
/** What a guest opens, and what it types. */
export type JoinCode = { link: string; short: string };
/** The network that this phone makes. */
export type HotspotInfo = { ssid: string; password: string };
/** How two devices without a common network come together. */
export type RendezvousStatus = { text: string; failed: boolean };
/** `target`: the member whose device is heard; null for every device. */
export type SpeakerState = { target: string | null; selfId: string | null; hostId: string | null };
export type StreamWarning = { tone: 'warning' | 'note'; text: string };

/** The last nearby session, to go back to. */
export type RejoinRecord = {
  sessionId: string;
  key: string;
  epoch: number;
  role: 'host' | 'guest';
  hostName: string;
  title: string;
  kind: 'video' | 'audio';
  memberId: string;
  itemId: string | null;
  /** In milliseconds since 1970. */
  at: number;
};
