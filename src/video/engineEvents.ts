import type { VideoTrack } from '@/platform/video';
import type { EmbeddedTracks } from '@/playback/store';
import type { VideoInfo } from '@/playback/streamPlan';

/** What to play and how to begin. Times in seconds. */
export type EngineSource = {
  uri: string;
  isHls: boolean;
  startSeconds: number;
  /** For the system's now-playing notice, as are the next two. */
  title: string;
  subtitle?: string | null;
  artworkUri?: string | null;
  /** False loads the source paused. */
  autoplay?: boolean;
  headers?: Record<string, string>;
  userAgent?: string | null;
  /** Load the whole video while it plays; 0 for an unknown length. */
  loadAhead?: { durationSeconds: number } | null;
  readAhead?: number | null;
};

export type EngineEvent =
  | { type: 'status'; status: 'idle' | 'loading' | 'ready' | 'error'; error?: string }
  | { type: 'playing'; playing: boolean }
  | { type: 'time'; position: number; buffered: number }
  | { type: 'duration'; duration: number }
  | { type: 'video'; video: VideoInfo | null }
  | { type: 'embedded'; tracks: EmbeddedTracks }
  | { type: 'ended' }
  | { type: 'rate'; rate: number }
  | { type: 'muted'; muted: boolean }
  | { type: 'pip'; active: boolean };

export const videoInfo = (track: VideoTrack | null): VideoInfo | null =>
  track && track.size.width > 0 && track.size.height > 0
    ? {
        width: track.size.width,
        height: track.size.height,
        bitrate: track.averageBitrate ?? track.peakBitrate ?? null,
        frameRate: track.frameRate ?? null,
        codec: track.mimeType ?? null,
      }
    : null;
