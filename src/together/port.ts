import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';

// Nobody can watch together yet.

export const nearbySupported: boolean = false;
export const syncPlaySupported: boolean = false;
/** Home offers ways into a shared session. */
export const homeTogether: boolean = false;

export type TogetherPhase =
  'idle' | 'browsing' | 'requesting' | 'syncing' | 'joined' | 'reconnecting' | 'hosting' | 'ended';
/** A group of the server; `people` is null while nobody knows how many they are. */
export type SyncPlayGroup = { people: number | null };

export type TogetherState = {
  mode: 'none' | 'nearby' | 'syncplay';
  role: 'host' | 'guest' | null;
  phase: { name: TogetherPhase };
  /** The others in a nearby room. */
  members: readonly unknown[];
  syncplay: { group: SyncPlayGroup | null };
};

const ALONE: TogetherState = {
  mode: 'none',
  role: null,
  phase: { name: 'idle' },
  members: [],
  syncplay: { group: null },
};
export const togetherState = () => ALONE;
export const useTogetherStore = <T>(select: (state: TogetherState) => T): T => select(ALONE);

/** The text of the room bar above the tabs, while in a room. */
export const useRoomLabel = (): string | null => null;

/** In a group, what a play button does; null outside one. `locked`: only the host may pick. */
export const usePlayForEveryone = (): { label: string; locked: boolean } | null => null;

/** Null where the item can't be played together. */
export const useTogetherEntry = (_item: BaseItemDto): { label: string; open(): void } | null => null;

/** Opens the sheet of shared sessions. `item`: what is to play there. */
export const openTogetherSheet = (
  _place: 'hub' | 'join' | 'room' | 'player' | 'music',
  _item?: BaseItemDto,
): void => {};

/** `stopAll` ends the room that is hosted here, or leaves the one that was joined. */
export const nearby = () => ({ stopAll: async (): Promise<void> => {} });
