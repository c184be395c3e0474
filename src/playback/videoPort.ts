import type { PlayRequest } from '@/audio/port';
import type { ExternalPlayRequest, LivePlayRequest } from '@/iptv/port';
import type { ProgressEvent } from './reports';

/** What the player facade asks of the video session, which stands above it and comes in from there. */
export type VideoPlayback = {
  play(request: PlayRequest): Promise<void>;
  playLive(request: LivePlayRequest): Promise<void>;
  playExternal(request: ExternalPlayRequest): Promise<void>;
  /** To the live channel so many places on. */
  zap(step: number): void;
  playNext(): Promise<void>;
  stop(): Promise<void>;
  togglePlay(): void;
  play_(): void;
  pause(): void;
  skip(seconds: number): void;
  seekTo(seconds: number): void;
  setMuted(muted: boolean): void;
  reportNow(event?: ProgressEvent): void;
  selectAudio(index: number): Promise<void>;
  selectSubtitle(index: number | null): Promise<void>;
};

let session: (() => VideoPlayback) | null = null;

export function setVideoPlayback(accessor: () => VideoPlayback): void {
  session = accessor;
}

export function videoPlayback(): VideoPlayback {
  if (!session) throw new Error('No video session was installed at start.');
  return session();
}
