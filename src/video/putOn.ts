import { ticksToSeconds } from '@/api/ticks';
import {
  initialPlayerState,
  isLive,
  type NowPlaying,
  type PlayerState,
  playerState,
  setPlayerState,
} from '@/playback/store';
import { NO_PLAN } from '@/playback/streamPlan';
import { usePlaybackSettings } from '@/settings/playback';
import { getEngine } from './engine';
import type { Facts, Stream } from './source';

/** What the screens are told of a title, where nothing else is known yet. */
export const nowPlaying = (before: NowPlaying | null, facts: Facts): NowPlaying => ({
  kind: 'video',
  queue: [],
  plan: NO_PLAN,
  segments: [],
  chapters: [],
  trickplay: null,
  bitrateChoice: null,
  bitrate: 0,
  next: null,
  ...before,
  ...facts,
});

/** Hands a stream to the player, and shows what it is. `status`: what the screens are told meanwhile. */
export function putOn(
  stream: Stream,
  startSeconds: number,
  { autoplay, status }: { autoplay: boolean; status: Partial<PlayerState> },
): void {
  const { facts, subtitle, artworkUri, headers, userAgent, readAhead, loadsAhead, loaded } = stream;
  const before = playerState();
  const now = nowPlaying(before.now, facts);
  const duration = isLive(now) ? 0 : ticksToSeconds(now.item.RunTimeTicks) || before.duration;
  const { cues } = now.plan.subtitleIndex === null ? initialPlayerState : before;
  setPlayerState({ now, position: startSeconds, duration, video: null, cues, ...status });
  const engine = getEngine();
  engine.load({
    uri: now.plan.url,
    isHls: now.plan.isHls,
    startSeconds,
    title: now.item.Name || 'Video',
    subtitle,
    artworkUri,
    headers,
    userAgent,
    readAhead,
    autoplay,
    loadAhead:
      loadsAhead && usePlaybackSettings.getState().loadWholeVideo ? { durationSeconds: duration } : null,
  });
  // The player may still have those of the title before.
  engine.setRate(before.rate);
  engine.setMuted(before.muted);
  loaded?.();
}
