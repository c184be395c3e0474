import { createGate } from '@/net/gates';
import { installPlayer, type VideoPlayback } from '@/playback/players';
import { initialPlayerState, leavePlayer, playerState, setPlayerState } from '@/playback/store';
import type { videoSession } from './session';

type VideoSession = ReturnType<typeof videoSession>;

const nothing = () => {};

let bring: () => Promise<VideoSession> = () => Promise.reject(new Error('No video player was installed.'));

/**
 * The whole player, for what steers it from outside, such as a group. It comes if it isn't there yet. Import no more than
 * types of it: the first screen would load it otherwise.
 */
export const bringVideoSession = (): Promise<VideoSession> => bring();

/**
 * The first screen loads no video player. It comes with the first title, and then takes this one's place. `load`: fetches
 * it, with all that is to come in the same piece.
 */
export function playVideoOnDemand(load: () => Promise<VideoSession>): void {
  bring = load;
  const picks = createGate();
  const start = async (play: (session: VideoSession) => Promise<void>) => {
    const pick = picks.begin();
    const { presentation } = playerState();
    setPlayerState({ ...initialPlayerState, owner: 'video', status: 'loading', presentation });
    const session = await load();
    if (picks.current(pick)) await play(session);
  };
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
  installPlayer('video', () => onDemand);
}
