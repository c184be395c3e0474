import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ExternalPlayRequest, LivePlayRequest } from '@/iptv/playRequests';
import type { ProgressEvent } from './reports';

// What the player facade asks of the two sessions, which stand above it and come in from there.

/** What a play call carries. `list`: what to play, `item` being one of it; `queue`: what follows the item. */
export type PlayRequest = {
  item: BaseItemDto;
  list?: BaseItemDto[];
  index?: number;
  /** The album, playlist or other container that the list comes from. */
  context?: BaseItemDto;
  queue?: BaseItemDto[];
  shuffle?: boolean;
  /** Absent: where the item was left; 0: its beginning. */
  startPositionTicks?: number;
  autoplay?: boolean;
};

type Playback = {
  play(request: PlayRequest): Promise<void>;
  stop(): Promise<void>;
  togglePlay(): void;
  resume(): void;
  pause(): void;
  /** To the song, title or channel that follows. */
  next(): void;
  previous(): void;
  skip(seconds: number): void;
  seekTo(seconds: number): void;
  setMuted(muted: boolean): void;
  reportNow(event?: ProgressEvent): void;
};

export type VideoPlayback = Playback & {
  playLive(request: LivePlayRequest): Promise<void>;
  playExternal(request: ExternalPlayRequest): Promise<void>;
  selectAudio(index: number): Promise<void>;
  selectSubtitle(index: number | null): Promise<void>;
};

export type AudioPlayback = Playback & {
  /** Puts a song behind the one that plays. */
  playNext(item: BaseItemDto): Promise<void>;
  addToQueue(item: BaseItemDto): Promise<void>;
  instantMix(item: BaseItemDto): Promise<void>;
  /** Brings back what played before the app was closed, paused. */
  restore(): void;
  /** Makes way for a video; the queue stays. */
  stopForVideo(): Promise<void>;
};

type Players = { audio: AudioPlayback; video: VideoPlayback };
const installed: { [Kind in keyof Players]?: () => Players[Kind] } = {};

export function installPlayer<Kind extends keyof Players>(kind: Kind, accessor: () => Players[Kind]): void {
  Object.assign(installed, { [kind]: accessor });
}

function playerOf<Kind extends keyof Players>(kind: Kind): Players[Kind] {
  const accessor = installed[kind];
  if (!accessor) throw new Error(`No ${kind} player was installed at start.`);
  return accessor();
}

export const audioPlayback = (): AudioPlayback => playerOf('audio');
export const videoPlayback = (): VideoPlayback => playerOf('video');
