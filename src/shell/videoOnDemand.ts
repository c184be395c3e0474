import { createGate } from '@/net/gates';
import { installPlayer, type VideoPlayback } from '@/playback/players';
import { initialPlayerState, leavePlayer, setPlayerState } from '@/playback/store';

// The first screen loads no video player. It comes with the first title, and then takes this one's place.

const loadPlayer = () => import('@/player/playerScreen');
const picks = createGate();
const nothing = () => {};

async function start(play: (session: VideoPlayback) => Promise<void>): Promise<void> {
  const pick = picks.begin();
  setPlayerState({ ...initialPlayerState, owner: 'video', status: 'loading', presentation: 'full' });
  const { videoSession } = await loadPlayer();
  if (picks.current(pick)) await play(videoSession());
}

const onDemand: VideoPlayback = {
  play: (request) => start((session) => session.play(request)),
  playLive: (request) => start((session) => session.playLive(request)),
  playExternal: (request) => start((session) => session.playExternal(request)),
  async stop() {
    picks.cancel();
    leavePlayer('video');
  },
  selectAudio: async () => {},
  selectSubtitle: async () => {},
  togglePlay: nothing,
  resume: nothing,
  pause: nothing,
  skip: nothing,
  seekTo: nothing,
  next: nothing,
  previous: nothing,
  setMuted: nothing,
  reportNow: nothing,
};

export const playVideoOnDemand = (): void => installPlayer('video', () => onDemand);

/** Fetches the player and its screen once the first screen is there, so that the first title starts at once. */
export const prefetchVideo = (): void => void loadPlayer().catch(nothing);
