import type { PlayerPort } from '../playerPort';

const nothing = () => {};

/** In place of a player while a room has nothing to play. */
export const IDLE_PORT: PlayerPort = {
  position: () => 0,
  isPlaying: () => false,
  isBuffering: () => false,
  play: nothing,
  pause: nothing,
  seek: nothing,
  setRate: nothing,
  onBuffering: () => nothing,
  dispose: nothing,
};
