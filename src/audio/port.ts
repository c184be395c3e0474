import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type AudioPlayback, installPlayer } from '@/playback/players';

// Nothing plays music yet. Asked to, the session refuses with a text for the user.

const refuse = () => Promise.reject(new Error('Music does not play in this version yet.'));
const nothing = () => {};
const done = async () => {};

const silence: AudioPlayback = {
  play: refuse,
  playNext: refuse,
  addToQueue: refuse,
  instantMix: refuse,
  restore: nothing,
  stop: done,
  stopForVideo: done,
  togglePlay: nothing,
  resume: nothing,
  pause: nothing,
  next: nothing,
  previous: nothing,
  skip: nothing,
  seekTo: nothing,
  setMuted: nothing,
  reportNow: nothing,
};
installPlayer('audio', () => silence);

/** Where an audiobook or another long recording was left; null for anything else. */
export const audioResumeTicks = (_item: BaseItemDto): number | null => null;
