import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';

// Nothing plays music yet. Asked to, the session refuses with a text for the user.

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

export type AudioSession = {
  play(request: PlayRequest): Promise<void>;
  playNext(item: BaseItemDto): Promise<void>;
  addToQueue(item: BaseItemDto): Promise<void>;
  instantMix(item: BaseItemDto): Promise<void>;
  /** Brings back what played before the app was closed, paused. */
  restore(): void;
  refreshLists(): void;
  stop(): Promise<void>;
  /** Makes way for a video; the queue stays. */
  stopForVideo(): Promise<void>;
  togglePlay(): void;
  resume(): void;
  pause(): void;
  next(): void;
  previous(): void;
  skip(seconds: number): void;
  seekTo(seconds: number): void;
  setMuted(muted: boolean): void;
  reportNow(event: string): void;
};

const refuse = () => Promise.reject(new Error('Music does not play in this version yet.'));
const nothing = () => {};
const done = async () => {};

const silence: AudioSession = {
  play: refuse,
  playNext: refuse,
  addToQueue: refuse,
  instantMix: refuse,
  restore: nothing,
  refreshLists: nothing,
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

export const audioSession = (): AudioSession => silence;

/** Where an audiobook or another long recording was left; null for anything else. */
export const audioResumeTicks = (_item: BaseItemDto): number | null => null;
