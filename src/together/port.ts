// Nobody can watch together yet.

export const nearbySupported: boolean = false;
export const syncPlaySupported: boolean = false;
/** Home offers ways into a shared session. */
export const homeTogether: boolean = false;

export type TogetherState = { mode: 'none' | 'nearby' | 'syncplay'; role: 'host' | 'guest' | null };

const ALONE: TogetherState = { mode: 'none', role: null };
export const togetherState = () => ALONE;

/** The text of the room bar above the tabs, while in a room. */
export const useRoomLabel = (): string | null => null;
