import { create } from 'zustand';
import { DEFAULT_HOLD_TOP, validHoldTop } from './hold';
import { keep, kept } from './keep';

export const LITE_CHOICES = ['auto', 'on', 'off'] as const;
export type LiteMode = (typeof LITE_CHOICES)[number];

/** Bitrates are in bit/s; 0 means no limit. */
export type PlaybackSettings = {
  wifiBitrate: number;
  cellularBitrate: number;
  skipBackSeconds: number;
  skipForwardSeconds: number;
  autoplayNext: boolean;
  /** 0 keeps the server's file, else the height of the picture. */
  downloadQuality: number;
  loadWholeVideo: boolean;
  /** Only the user's own choice keeps `loadWholeVideo` off. */
  loadWholeVideoChosen: boolean;
  previews: boolean;
  liteMode: LiteMode;
  autoplaySimilar: boolean;
  fadeSeconds: number;
  holdSeekTop: number;
  audioPassthrough: boolean;
};

export const DEFAULT_PLAYBACK_SETTINGS: PlaybackSettings = {
  wifiBitrate: 0,
  cellularBitrate: 8_000_000,
  skipBackSeconds: 10,
  skipForwardSeconds: 10,
  autoplayNext: true,
  downloadQuality: 0,
  loadWholeVideo: true,
  loadWholeVideoChosen: false,
  previews: true,
  liteMode: 'auto',
  autoplaySimilar: true,
  fadeSeconds: 0,
  holdSeekTop: DEFAULT_HOLD_TOP,
  audioPassthrough: false,
};

/** Lengths of the cross-fade between songs, in seconds. */
export const FADE_CHOICES = [0, 2, 4, 6, 8, 10, 12];
export const SKIP_OPTIONS = [5, 10, 15, 30, 60] as const;
/** Where a setting names no limit. */
export const MAX_BITRATE = 200_000_000;

export const QUALITY_OPTIONS = [
  { value: 0, label: 'Maximum' },
  { value: 120_000_000, label: '120 Mbps' },
  { value: 60_000_000, label: '60 Mbps' },
  { value: 40_000_000, label: '40 Mbps' },
  { value: 20_000_000, label: '20 Mbps (1080p)' },
  { value: 10_000_000, label: '10 Mbps (1080p)' },
  { value: 8_000_000, label: '8 Mbps (720p)' },
  { value: 4_000_000, label: '4 Mbps (720p)' },
  { value: 2_000_000, label: '2 Mbps (480p)' },
  { value: 1_000_000, label: '1 Mbps (360p)' },
];

export const qualityLabel = (bitrate: number): string =>
  QUALITY_OPTIONS.find((option) => option.value === bitrate)?.label ?? `${Math.round(bitrate / 1e6)} Mbps`;

export function bitrateFor(settings: PlaybackSettings, cellular: boolean): number {
  const bitrate = cellular ? settings.cellularBitrate : settings.wifiBitrate;
  return bitrate > 0 ? bitrate : MAX_BITRATE;
}

const KEY = 'settings.playback.v1';
const FIELDS = Object.keys(DEFAULT_PLAYBACK_SETTINGS) as (keyof PlaybackSettings)[];

/** The fields of the settings, each as stored when it has the right type. */
function pick(stored: object): PlaybackSettings {
  const values = stored as Record<string, unknown>;
  const fields = FIELDS.map((field) => {
    const usual = DEFAULT_PLAYBACK_SETTINGS[field];
    return [field, typeof values[field] === typeof usual ? values[field] : usual];
  });
  return Object.fromEntries(fields);
}

export function readPlaybackSettings(stored: unknown): PlaybackSettings {
  const settings = pick(typeof stored === 'object' && stored !== null ? stored : {});
  return {
    ...settings,
    loadWholeVideo: settings.loadWholeVideoChosen ? settings.loadWholeVideo : true,
    liteMode: LITE_CHOICES.includes(settings.liteMode) ? settings.liteMode : 'auto',
    fadeSeconds: FADE_CHOICES.includes(settings.fadeSeconds) ? settings.fadeSeconds : 0,
    holdSeekTop: validHoldTop(settings.holdSeekTop),
  };
}

type PlaybackStore = PlaybackSettings & { update(patch: Partial<PlaybackSettings>): void };

export const usePlaybackSettings = create<PlaybackStore>()((set, get) => ({
  ...kept(KEY, readPlaybackSettings),
  update(patch) {
    set('loadWholeVideo' in patch ? { ...patch, loadWholeVideoChosen: true } : patch);
    keep(KEY, pick(get()));
  },
}));
