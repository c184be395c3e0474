import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ProgressEvent } from '@/playback/reports';
import type { EmbeddedTracks, NowPlaying } from '@/playback/store';
import type { StreamPlan, SubtitleOption } from '@/playback/streamPlan';
import type { EngineSource } from './engineEvents';

// What the player asks of whatever it plays. Each kind of title is a source, made anew for each title.

/** What the viewer changes about a title. */
export type Change = {
  /** Bits per second; null for what the settings allow. */
  bitrateChoice?: number | null;
  audioIndex?: number | null;
  subtitleIndex?: number | null;
  /** Null for the stream's own. */
  qualityId?: string | null;
};

/** How a title is to play on. Nothing is given for the first time; what is absent later stays as it is. */
export type Wish = Change & { startSeconds?: number };

/** What the screens are told of a title; the rest stays as it was, or is empty. */
export type Facts = Partial<NowPlaying> & Pick<NowPlaying, 'item'>;

/** Adds what was found out later. False when the title has left the player. */
export type Furnish = (found: Partial<NowPlaying>) => boolean;

export type Stream = Pick<EngineSource, 'subtitle' | 'artworkUri' | 'headers' | 'userAgent' | 'readAhead'> & {
  /** Their plan says where the stream is. */
  facts: Facts & { plan: StreamPlan };
  startSeconds: number;
  /** It may be loaded to its end while it plays. */
  loadsAhead?: boolean;
  /** The text beside the picture that it begins with. */
  subtitleIndex?: number;
  /** The player has it. */
  loaded?: () => void;
  /** What the title can do without at first. */
  extras?: (furnish: Furnish) => void;
};

/** Hands an answer on, unless another title was picked meanwhile: then it throws. */
export type Still = <T>(answer: T) => T;

export type Trouble = {
  /** "stalled": it stood still for too long. */
  kind: 'error' | 'stalled' | 'ended';
  /** What the player says of it: for the log, and for the user where it tells no address. */
  message?: string;
  /** The stream had begun. */
  began: boolean;
};

/** Why nothing can play, for the user. `reason` may still come with a better text; `isFinal`: to ask again is no use. */
export class Unplayable extends Error {
  constructor(
    text: string,
    readonly reason: Promise<string | null> = Promise.resolve(null),
    readonly isFinal = false,
  ) {
    super(text);
  }
}

/** Tracks that the player finds inside a stream. */
export type Tracks = {
  /** Another stream is about to load. */
  reset(): void;
  found(tracks: EmbeddedTracks): void;
  /** By the plan's index. False when the track must come as another stream. */
  selectAudio?(index: number): boolean;
  /** By the player's ids, where nobody else knows the tracks. */
  selectEmbeddedAudio?(id: string): void;
  selectEmbeddedSubtitle?(id: string | null): void;
};

export interface VideoSource {
  /** What was picked: it shows until the title is there. */
  readonly picked: BaseItemDto;
  /** What is known before there is a stream. */
  readonly early?: Facts;
  readonly tracks: Tracks;

  /** Finds the stream, at first and whenever it is to change. Another source plays the title in place of this one. */
  open(wish: Wish, still: Still): Promise<Stream | VideoSource>;
  /** "again" opens the title anew. */
  recover(trouble: Trouble): Stream | 'again' | Unplayable;

  /** It may have to be asked for. */
  next(): VideoSource | null | Promise<VideoSource | null>;
  previous?(): VideoSource | null;
  subtitleText(option: SubtitleOption, timeoutMs: number): Promise<string>;

  tick?(event: ProgressEvent): void;
  /** The title is over, or broke. Settles when whoever keeps the place has heard of it. */
  ended?(positionTicks: number): Promise<void>;

  /** There is one stream only: what it lacks can't be asked for. */
  readonly fixed?: boolean;
  /** To end is a failure. */
  readonly endless?: boolean;
  /** A stream that stands still for longer has broken. */
  readonly patienceMs?: number;
  /** The chosen speed holds from one title to the next. */
  readonly keepsRate?: boolean;
  /** Whether the place that the stream comes from is elsewhere by now. Given by what a server can bring back. */
  hasMoved?(): boolean;
  /** Opened anew, it would play from a file of this device. */
  hasFile?(): boolean;
  /** Another server may answer there. */
  isAstray?(): boolean;
}
