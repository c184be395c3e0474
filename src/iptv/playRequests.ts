// What the player is asked to play besides the server's own titles. Whoever asks hands over a source, to which the
// player comes back for each title: addresses, logins and guides stay with their owner.

export type StreamCandidate = { url: string; isHls: boolean };

/** What a title resolves to: addresses in the order to try, or why none can play. */
export type StreamChoice = {
  candidates: StreamCandidate[];
  userAgent: string | null;
  unsupported: string | null;
};

// Live channels

export type LiveChannelRef = {
  id: string;
  name: string;
  /** Empty when it is in none. */
  group: string;
  logo?: string | null;
  number?: number | null;
  /** The name of its provider, where the list joins those of several. */
  provider?: string;
};

/** Times in ms since 1970. */
export type LiveProgramme = { title: string; start: number; stop: number };

export type LiveSource = {
  /** "*all" where the list joins those of several providers. */
  providerId: string;
  resolve(channelId: string): Promise<StreamChoice>;
  /** The channel is about to play. */
  onStart?(channelId: string): void;
  /** The title of the programme on now. */
  nowLine?(channelId: string): string | null;
  nowNext?(channelId: string): { now: LiveProgramme | null; next: LiveProgramme | null };
  /** A text for the user when no candidate played. */
  explainFailure?(channelId: string): Promise<string | null>;
  /** Whose channel it is, where the list joins those of several providers. */
  titleOf?(channelId: string): { providerId: string; channelId: string };
};

export type LivePlayRequest = {
  /** Never empty. It may hold 200,000. */
  channels: readonly LiveChannelRef[];
  index: number;
  source: LiveSource;
};

// Films and episodes of providers, and the media of extensions. Durations and positions in seconds.

export type ExternalTitle = {
  id: string;
  kind: 'film' | 'episode';
  title: string;
  poster: string | null;
  subtitle?: string;
  duration?: number;
  year?: number;
  seriesId?: string;
  seriesName?: string;
  season?: number;
  episode?: number;
};

export type StreamQuality = { id: string; label: string; url: string; isHls: boolean };

export type ExternalReport = {
  position: number;
  duration: number;
  rate: number;
  quality: string | null;
};

/** Providers give no more than the choice; the rest comes from extensions. */
export type ExternalStream = StreamChoice & {
  headers?: Record<string, string>;
  live?: boolean;
  qualities?: StreamQuality[];
  subtitles?: { label: string; language: string | null; url: string }[];
  segments?: { label: string; title: string; start: number; end: number }[];
  chapters?: { title: string; start: number }[];
  skip?: { scope: string; defaults: Readonly<Record<string, 'auto' | 'ask' | 'off'>> };
  title?: string;
  subtitle?: string;
  artwork?: string;
  duration?: number;
  /** Where to go on when the request names no start. */
  resume?: number;
  next?: ExternalTitle;
  progress?: {
    intervalMs: number;
    send(
      event: 'start' | 'progress' | 'pause' | 'resume' | 'seek' | 'stop' | 'finished',
      report: ExternalReport,
    ): Promise<unknown>;
  };
};

/** What a title does at the place that is saved: only a playing one will soon have another. */
export type PlaceState = 'playing' | 'resting' | 'finished';

export type ExternalSource = {
  providerId: string;
  label: string;
  /** The next title plays at the very end, not with the credits. */
  nextAtEnd?: boolean;
  itemId?(title: ExternalTitle): string;
  resolve(title: ExternalTitle): Promise<ExternalStream>;
  loadText?(url: string): Promise<string>;
  savePosition?(title: ExternalTitle, position: number, duration: number, state: PlaceState): void;
};

export type ExternalPlayRequest = {
  items: ExternalTitle[];
  index: number;
  source: ExternalSource;
  startSeconds?: number;
};
