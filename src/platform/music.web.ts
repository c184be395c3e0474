import type { ButtonPress, LockScreen, LockScreenSong, MusicPlayer, MusicStatus } from './music';
import { WebMusicPlayer } from './web/musicPlayer';

const SKIP_S = 15;
const BUTTONS = [
  'play',
  'pause',
  'seekto',
  'nexttrack',
  'previoustrack',
  'seekforward',
  'seekbackward',
] as const;

/** The browser's controls move on by themselves: they are told only where they would be wrong by more. */
const TOLERANCE_S = 1;

let shown: { player: MusicPlayer; song: LockScreenSong } | null = null;
/** The song's place less the time by the clock; it stays the same while it plays on. */
let told = Number.NaN;
let press: (button: ButtonPress) => void = () => {};

function follow(player: MusicPlayer, { time, duration: heard, playing }: MusicStatus): void {
  if (shown?.player !== player) return;
  const session = navigator.mediaSession;
  const { offset, duration } = shown.song;
  const length = duration || heard + offset;
  const start = time + offset - performance.now() / 1000;
  const state = playing ? 'playing' : 'paused';
  if (session.playbackState === state && Math.abs(start - told) < TOLERANCE_S) return;
  told = start;
  session.playbackState = state;
  if (length > 0) session.setPositionState({ duration: length, position: Math.min(time + offset, length) });
}

export function createMusicPlayer(): MusicPlayer | null {
  const player = new WebMusicPlayer();
  player.addListener('status', (status) => follow(player, status));
  return player;
}

export const lockScreen: LockScreen = {
  show(player, song, buttons) {
    shown = { player, song };
    told = Number.NaN;
    const session = navigator.mediaSession;
    const { title, artist, album, artwork } = song;
    session.metadata = new MediaMetadata({
      title,
      artist: artist ?? '',
      album: album ?? '',
      artwork: artwork ? [{ src: artwork }] : [],
    });
    const isList = buttons === 'tracks';
    const skip = (by: number) => () =>
      press({ name: 'seek', seconds: Math.max(0, player.status().time + song.offset + by) });
    session.setActionHandler('play', () => press({ name: 'play' }));
    session.setActionHandler('pause', () => press({ name: 'pause' }));
    session.setActionHandler('seekto', ({ seekTime }) => press({ name: 'seek', seconds: seekTime ?? 0 }));
    session.setActionHandler('nexttrack', isList ? () => press({ name: 'next' }) : null);
    session.setActionHandler('previoustrack', isList ? () => press({ name: 'previous' }) : null);
    session.setActionHandler('seekforward', isList ? null : skip(SKIP_S));
    session.setActionHandler('seekbackward', isList ? null : skip(-SKIP_S));
  },
  hide() {
    shown = null;
    navigator.mediaSession.metadata = null;
    navigator.mediaSession.playbackState = 'none';
    for (const button of BUTTONS) navigator.mediaSession.setActionHandler(button, null);
  },
  onButton(listener) {
    press = listener;
  },
};
