import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { create } from 'zustand';
import { IDLE, type NearbyPhase } from './phase';
import type {
  FoundHost,
  HotspotInfo,
  JoinCode,
  JoinRequest,
  RejoinRecord,
  RendezvousStatus,
  SpeakerState,
  StreamWarning,
} from './records';
import type { SyncPlayGroup } from './serverGroups';
import type { Member, SharedItem } from './wire';

/** Where the sheet shows: each screen that can show it has a place of its own. */
export type SheetPlace = 'hub' | 'item' | 'player' | 'music' | 'room' | 'join';

/** In milliseconds. `offset`: the group's clock minus this one; `drift`: above zero while this player is behind. */
export type SyncStats = { offset: number; rtt: number; drift: number | null };

/** All that screens show of watching together. Only those who run a session write it, but for the sheet. */
export type TogetherState = {
  mode: 'none' | 'nearby' | 'syncplay';
  kind: 'video' | 'audio';
  /** Null in a group of the server: it has no host. */
  role: 'host' | 'guest' | null;
  phase: NearbyPhase;
  item: SharedItem | null;
  /** The others in a nearby room; for a guest without the host. */
  members: readonly Member[];
  hostName: string | null;
  onlyHostControls: boolean;
  /** Nobody else gets in. */
  locked: boolean;
  findable: 'anyone' | 'code';
  requests: readonly JoinRequest[];
  hosts: readonly FoundHost[];
  sync: SyncStats | null;
  /** Somebody loads, and everyone waits. */
  waiting: boolean;
  /** Where a guest's player has the title from. */
  source: 'local' | 'server' | 'stream' | null;
  notice: string | null;
  /** `seq` counts the openings; each starts afresh. */
  sheet: { open: boolean; where: SheetPlace; item: BaseItemDto | null; seq: number };
  syncplay: {
    groups: readonly SyncPlayGroup[];
    group: SyncPlayGroup | null;
    loading: boolean;
    error: string | null;
  };
  joinCode: JoinCode | null;
  /** Who can find the room, a line each. */
  visibleTo: readonly string[];
  hotspot: HotspotInfo | null;
  rendezvous: RendezvousStatus | null;
  /** In milliseconds since 1970. */
  browsingSince: number | null;
  localNetwork: 'unknown' | 'ok' | 'denied';
  /** The state of Bluetooth, as the device names it. */
  ble: string | null;
  rejoin: RejoinRecord | null;
  streamWarning: StreamWarning | null;
  speaker: SpeakerState | null;
};

export const initialTogether: TogetherState = {
  mode: 'none',
  kind: 'video',
  role: null,
  phase: IDLE,
  item: null,
  members: [],
  hostName: null,
  onlyHostControls: false,
  locked: false,
  findable: 'anyone',
  requests: [],
  hosts: [],
  sync: null,
  waiting: false,
  source: null,
  notice: null,
  sheet: { open: false, where: 'item', item: null, seq: 0 },
  syncplay: { groups: [], group: null, loading: false, error: null },
  joinCode: null,
  visibleTo: [],
  hotspot: null,
  rendezvous: null,
  browsingSince: null,
  localNetwork: 'unknown',
  ble: null,
  rejoin: null,
  streamWarning: null,
  speaker: null,
};

export const useTogetherStore = create<TogetherState>()(() => initialTogether);
export const togetherState = useTogetherStore.getState;
export const setTogether = (change: Partial<TogetherState>): void => useTogetherStore.setState(change);

export const setSyncPlayView = (change: Partial<TogetherState['syncplay']>): void =>
  setTogether({ syncplay: { ...togetherState().syncplay, ...change } });

// The sheet

/** `item`: what is to play there. */
export function openTogetherSheet(where: SheetPlace, item: BaseItemDto | null = null): void {
  setTogether({ sheet: { open: true, where, item, seq: togetherState().sheet.seq + 1 } });
}

export const closeTogetherSheet = (): void =>
  setTogether({ sheet: { ...togetherState().sheet, open: false } });

/** For a screen that goes: a sheet that is open elsewhere stays. */
export function releaseTogetherSheet(place: SheetPlace): void {
  const { open, where } = togetherState().sheet;
  if (open && where === place) closeTogetherSheet();
}

// Asking

/** A session is under way, or someone is being asked; no longer the lobby. */
export const pastLobby = ({ mode, phase, syncplay }: TogetherState): boolean =>
  syncplay.group !== null || (mode !== 'none' && phase.name !== 'idle' && phase.name !== 'browsing');
