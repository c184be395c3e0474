import { requireOptionalNativeModule } from 'expo';

// What music asks of a device: players that each hold a song and the one behind it, and one lock screen for all.

export type MusicStatus = {
  /** Place of the track that plays. */
  index: number;
  /** Both in seconds of the stream; a length that isn't known is 0. */
  time: number;
  duration: number;
  /** Plays, or would if it didn't have to load. */
  playing: boolean;
  buffering: boolean;
  loaded: boolean;
  /** The last track is over. */
  finished: boolean;
};

export type MusicPlayerEvents = {
  /** At each change, and twice a second while it plays. */
  status: (status: MusicStatus) => void;
  /** It moved on to another track, by itself or after `next`. */
  track: (change: { from: number; to: number }) => void;
  /** A track can't be loaded, or no further. The next `play` tries again. */
  failed: (failure: { uri: string; message: string }) => void;
};

/** Plays its list of tracks without a gap, also with the screen off. */
export type MusicPlayer = {
  /** Puts a track at the end. `startAt`: where the first one is to begin, so that nothing before it is fetched. */
  add(uri: string, startAt?: number): void;
  removeAt(index: number): void;
  clear(): void;
  play(): void;
  pause(): void;
  next(): void;
  /** Settles when the player stands there. */
  seekTo(seconds: number): Promise<void>;
  /** Keeps the pitch. */
  setRate(rate: number): void;
  setVolume(volume: number): void;
  /** As it stands right now. */
  status(): MusicStatus;
  addListener<Name extends keyof MusicPlayerEvents>(name: Name, listener: MusicPlayerEvents[Name]): void;
};

export type LockScreenSong = {
  title: string;
  artist: string | null;
  album: string | null;
  artwork: string | null;
  /** Seconds of the song at which its stream begins. */
  offset: number;
  /** Of the whole song, in seconds; 0 when it isn't known. */
  duration: number;
};
/** The next and the last song, or places in a long recording. */
export type LockScreenButtons = 'tracks' | 'seek';
export type ButtonPress =
  { name: 'play' | 'pause' | 'next' | 'previous' } | { name: 'seek' /** Of the song. */; seconds: number };

/** The notification, the lock screen, and with them headsets, watches and cars. */
export type LockScreen = {
  show(player: MusicPlayer, song: LockScreenSong, buttons: LockScreenButtons): void;
  hide(): void;
  /** The app does what a button says: the device does none of it by itself. */
  onButton(listener: (press: ButtonPress) => void): void;
};

/** The module numbers its players. Its calls return at once and are done in their order. */
type QuorvaneMusic = {
  add(player: number, track: { uri: string; startAt: number }): void;
  removeAt(player: number, index: number): void;
  clear(player: number): void;
  play(player: number): void;
  pause(player: number): void;
  next(player: number): void;
  seekTo(place: { player: number; seconds: number }): Promise<void>;
  setRate(player: number, rate: number): void;
  setVolume(player: number, volume: number): void;
  status(player: number): MusicStatus;
  showLockScreen(song: LockScreenSong & { player: number; buttons: LockScreenButtons }): void;
  hideLockScreen(): void;
  addListener<Name extends keyof MusicPlayerEvents>(
    name: Name,
    listener: (event: Parameters<MusicPlayerEvents[Name]>[0] & { player: number }) => void,
  ): void;
  addListener(name: 'button', listener: (press: ButtonPress) => void): void;
};
const native = requireOptionalNativeModule<QuorvaneMusic>('QuorvaneMusic');

const numbers = new Map<MusicPlayer, number>();

/** Null in a build without the module. A player is kept for good: make as many as sound together. */
export function createMusicPlayer(): MusicPlayer | null {
  if (!native) return null;
  const module = native;
  const id = numbers.size;
  const player: MusicPlayer = {
    add: (uri, startAt = 0) => module.add(id, { uri, startAt }),
    removeAt: (index) => module.removeAt(id, index),
    clear: () => module.clear(id),
    play: () => module.play(id),
    pause: () => module.pause(id),
    next: () => module.next(id),
    seekTo: (seconds) => module.seekTo({ player: id, seconds }),
    setRate: (rate) => module.setRate(id, rate),
    setVolume: (volume) => module.setVolume(id, volume),
    status: () => module.status(id),
    addListener: (name, listener) =>
      module.addListener(name, (event) => {
        if (event.player === id) listener(event as never);
      }),
  };
  numbers.set(player, id);
  return player;
}

export const lockScreen: LockScreen = {
  show: (player, song, buttons) =>
    native?.showLockScreen({ ...song, player: numbers.get(player) ?? 0, buttons }),
  hide: () => native?.hideLockScreen(),
  onButton: (listener) => native?.addListener('button', listener),
};
