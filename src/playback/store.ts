import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { create } from 'zustand';
import type { FilmFile } from '@/api/filmPlaces';
import type { ExternalPlayRequest, LivePlayRequest, StreamQuality } from '@/iptv/playRequests';
import type { Chapter } from './chapters';
import type { AutoSkipState, SkipSegment } from './skipRules';
import { initialAutoSkip } from './skipRules';
import type { StreamPlan, VideoInfo } from './streamPlan';
import type { TrickplayInfo } from './trickplay';

/** A cue of a subtitle that the app draws itself. Times in seconds. */
export type Cue = { start: number; end: number; text: string };

/** A track inside the playing file or stream. */
export type EmbeddedTrack = {
  id: string;
  title: string | null;
  language: string | null;
  codec: string | null;
  isDefault: boolean;
  isForced: boolean;
};

export type EmbeddedTracks = {
  audio: EmbeddedTrack[];
  subtitles: EmbeddedTrack[];
  audioId: string | null;
  subtitleId: string | null;
};

export type NowPlaying = {
  kind: 'audio' | 'video';
  item: BaseItemDto;
  /** What follows the item, in order. */
  queue: BaseItemDto[];
  plan: StreamPlan;
  segments: SkipSegment[];
  chapters: Chapter[];
  trickplay: TrickplayInfo | null;
  /** The bit rate cap that the user chose for this title; null for automatic. */
  bitrateChoice: number | null;
  /** The bit rate cap in force. */
  bitrate: number;
  next: BaseItemDto | null;
  /** The item is one of the files of a film. The later ones lead the queue. */
  film?: FilmFile;
  live?: LivePlayRequest;
  external?: ExternalPlayRequest & {
    live: boolean;
    qualities?: StreamQuality[];
    /** The quality that the user chose; null for the stream's own. */
    qualityId?: string | null;
    /** The quality of the stream's own address, where it names one. */
    mainQuality?: string | null;
    skip?: { scope: string; defaults: Readonly<Record<string, 'auto' | 'ask' | 'off'>> };
  };
};

export type PlayerKind = NowPlaying['kind'];

/** What plays, how far it is and how the player is shown. Times in seconds. */
export type PlayerState = {
  /** Who has the player, from the pick on; null while nobody does. */
  owner: PlayerKind | null;
  now: NowPlaying | null;
  /** What was picked, at least until it is `now`. */
  picked: BaseItemDto | null;
  status: 'idle' | 'loading' | 'buffering' | 'ready' | 'ended' | 'error';
  error: string | null;
  playing: boolean;
  /** Somebody waits to see or hear it. A pause counts, too, before it can begin. */
  isAwaited: boolean;
  position: number;
  duration: number;
  buffered: number;
  rate: number;
  muted: boolean;
  presentation: 'hidden' | 'mini' | 'full';
  pip: boolean;
  cues: Cue[] | null;
  video: VideoInfo | null;
  embedded: EmbeddedTracks | null;
  autoSkip: AutoSkipState;
};

export const initialPlayerState: PlayerState = {
  owner: null,
  now: null,
  picked: null,
  status: 'idle',
  error: null,
  playing: false,
  isAwaited: true,
  position: 0,
  duration: 0,
  buffered: 0,
  rate: 1,
  muted: false,
  presentation: 'hidden',
  pip: false,
  cues: null,
  video: null,
  embedded: null,
  autoSkip: initialAutoSkip,
};

export const usePlayerStore = create<PlayerState>()(() => initialPlayerState);
export const playerState = usePlayerStore.getState;
export const setPlayerState = (change: Partial<PlayerState>) => usePlayerStore.setState(change);

/** Something plays, is about to, or failed to. */
export const isPlayerTaken = ({ owner }: PlayerState): boolean => owner !== null;

/** A session that ends leaves the player empty, unless the other one has it by then. */
export function leavePlayer(kind: PlayerKind): void {
  if (playerState().owner === kind) setPlayerState(initialPlayerState);
}

/** What is sent as it happens can't be moved in. */
export const isLive = (now: NowPlaying | null): boolean => !!now?.live || !!now?.external?.live;
