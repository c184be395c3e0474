import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { SHOW_TYPES, SONG_TYPES, VIDEO_TYPES } from '@/api/itemTypes';
import { isTV } from '@/platform/device';

/** A TV is controlled, and controls no others itself. */
export const remoteSupported: boolean = !isTV;

const PLAYS_ELSEWHERE: readonly (string | undefined)[] = [
  ...VIDEO_TYPES,
  ...SONG_TYPES,
  ...SHOW_TYPES,
  'MusicAlbum',
  'MusicArtist',
  'Playlist',
];
export const canPlayRemotely = ({ Id, Type }: BaseItemDto): boolean => !!Id && PLAYS_ELSEWHERE.includes(Type);

type OpenPlayOn = (item: BaseItemDto) => void;
let open: OpenPlayOn = () => {};
/** The sheet stands above and comes in from there, as the app starts. */
export const installPlayOn = (sheet: OpenPlayOn): void => {
  open = sheet;
};

/** Asks on which of the account's other players the item is to play. */
export const openPlayOn: OpenPlayOn = (item) => open(item);
