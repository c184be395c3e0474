// Films and series. Times in ms since 1970, durations and positions in seconds.

export type VodKind = 'film' | 'series';
export type VodCategory = { id: string; name: string };

export type VodEpisode = {
  id: string;
  /** 0 holds the specials. */
  season: number;
  number: number;
  title: string;
  ext?: string;
  plot?: string;
  duration?: number;
  still?: string;
  /** Of playlists. */
  url?: string;
};

export type VodTitle = {
  id: string;
  name: string;
  categoryId: string;
  streamId?: number;
  seriesId?: number;
  /** Of playlists. */
  url?: string;
  episodes?: readonly VodEpisode[];
  poster?: string;
  year?: number;
  rating?: number;
  added?: number;
  ext?: string;
  plot?: string;
  genre?: string;
  tmdb?: string;
};

export type VodSeason = {
  number: number;
  name: string;
  episodes: readonly VodEpisode[];
  poster?: string;
};

export type VodInfo = {
  /** Of series. */
  seasons?: readonly VodSeason[];
  name?: string;
  plot?: string;
  cast?: string;
  director?: string;
  genre?: string;
  duration?: number;
  backdrop?: string;
  poster?: string;
  year?: number;
  rating?: number;
  ext?: string;
  releaseDate?: string;
};

/** What a playlist holds besides channels. */
export type M3uVod = {
  films: readonly VodTitle[];
  filmCategories: readonly VodCategory[];
  series: readonly VodTitle[];
  seriesCategories: readonly VodCategory[];
};
export const EMPTY_M3U_VOD: M3uVod = { films: [], filmCategories: [], series: [], seriesCategories: [] };

export const VOD_LISTS_SCHEMA_VERSION = 1;

export type VodFavourite = { kind: VodKind; id: string; name: string; poster?: string; at: number };

/** Where to go on with a film or an episode. */
export type VodPosition = {
  kind: 'film' | 'episode';
  id: string;
  /** 0 once it is finished. */
  position: number;
  duration: number;
  title: string;
  poster?: string;
  seriesId?: string;
  seriesName?: string;
  season?: number;
  episode?: number;
  ext?: string;
  finished: boolean;
  at: number;
};

export type VodLists = {
  schemaVersion: number;
  /** Newest first. */
  favourites: readonly VodFavourite[];
  /** By kind and id. */
  positions: Readonly<Record<string, VodPosition>>;
};
