import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { SHOW_TYPES, SONG_TYPES, VIDEO_TYPES } from '@/api/itemTypes';

/** Other players of the account can be controlled from here. */
export const remoteSupported: boolean = false;

/** Lets other devices of the account control this one, from the first call on. */
export const startRemoteTarget = (): void => {};

const PLAYS_ELSEWHERE: readonly (string | undefined)[] = [
  ...VIDEO_TYPES,
  ...SONG_TYPES,
  ...SHOW_TYPES,
  'MusicAlbum',
  'MusicArtist',
  'Playlist',
];
export const canPlayRemotely = ({ Id, Type }: BaseItemDto): boolean => !!Id && PLAYS_ELSEWHERE.includes(Type);

/** The pages for it stand above and come in from there, as the app starts. */
export type RemoteHands = {
  /** Asks on which of the account's other players the item is to play. */
  openPlayOn(item: BaseItemDto): void;
  /** Opens the controls of another player, or the choice of one. */
  openRemote(sessionId?: string): void;
};
let hands: RemoteHands = { openPlayOn() {}, openRemote() {} };
export const installRemote = (given: RemoteHands): void => {
  hands = given;
};
export const openPlayOn: RemoteHands['openPlayOn'] = (item) => hands.openPlayOn(item);
export const openRemote: RemoteHands['openRemote'] = (sessionId) => hands.openRemote(sessionId);
