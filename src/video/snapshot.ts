import { secondsToTicks } from '@/api/ticks';
import type { PlaySnapshot } from '@/playback/reports';
import { playerState } from '@/playback/store';
import { TitleReports } from '@/playback/titleReports';
import { reportVolume } from '@/playback/volume';
import { getEngine } from './engine';

/** In seconds. The engine knows best, but not while it has nothing loaded. */
export const videoPosition = (): number => getEngine().position || playerState().position;

export function videoSnapshot(): PlaySnapshot {
  const { now, playing, muted, rate } = playerState();
  return {
    positionTicks: secondsToTicks(videoPosition()),
    isPaused: !playing,
    ...reportVolume(muted),
    playbackRate: rate,
    audioStreamIndex: now?.plan.audioIndex,
    subtitleStreamIndex: now?.plan.subtitleIndex,
    film: now?.film,
    queue: [now?.item.Id, now?.next?.Id].flatMap((id) => (id ? [id] : [])),
  };
}

/** What the server hears of its titles, one after the other. */
export const videoReports = new TitleReports(videoSnapshot, 'player');
