import { create } from 'zustand';
import { isObject } from '@/basics/guards';
import { keep, kept } from '@/settings/keep';
import { features } from '@/theme/flags';
import type { IconName } from '@/ui/icon';

/** A volume of the app's own, beside the device's. `level` from 0 to 1; muting keeps it. */
export type AppVolume = { level: number; muted: boolean };

const DEFAULT_VOLUME: AppVolume = { level: 1, muted: false };
const VOLUME_STEP = 0.05;
const UNMUTE_LEVEL = 0.5;
const VOLUME_VERSION = 1;
const KEY = 'settings.volume';
const SAVE_DELAY_MS = 250;

const limit = (value: number) => Math.min(1, Math.max(0, value));

export const clampVolume = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.round(limit(value) * 100) / 100 : 1;

function withLevel(volume: AppVolume, to: number): AppVolume {
  const level = clampVolume(to);
  const muted = volume.muted && level === 0;
  return level === volume.level && muted === volume.muted ? volume : { level, muted };
}

export const stepVolume = (volume: AppVolume, direction: number): AppVolume =>
  withLevel(volume, volume.level + direction * VOLUME_STEP);

export const toggleMute = ({ level, muted }: AppVolume): AppVolume =>
  muted || level === 0 ? { level: level || UNMUTE_LEVEL, muted: false } : { level, muted: true };

export const audibleLevel = ({ level, muted }: AppVolume): number => (muted ? 0 : clampVolume(level));

const percent = ({ level }: AppVolume) => Math.round(clampVolume(level) * 100);

/** What a playback report says. Without a volume of the app's own only the caller's mute counts. */
export const reportedVolume = (
  volume: AppVolume | null,
  muted: boolean,
): { isMuted: boolean; volumeLevel: number | null } => ({
  isMuted: muted || (volume !== null && audibleLevel(volume) === 0),
  volumeLevel: volume && percent(volume),
});

export function volumeIcon(volume: AppVolume): IconName {
  const level = audibleLevel(volume);
  if (level === 0) return 'speaker.slash.fill';
  if (level < 0.34) return 'speaker.wave.1.fill';
  return level < 0.67 ? 'speaker.wave.2.fill' : 'speaker.wave.3.fill';
}

export const volumeText = (volume: AppVolume): string =>
  volume.muted ? 'Muted' : `${percent(volume)} percent`;

export function readVolume(stored: unknown): AppVolume {
  if (!isObject(stored) || stored.version !== VOLUME_VERSION) return DEFAULT_VOLUME;
  return { level: clampVolume(stored.level), muted: stored.muted === true };
}

const savedVolume = ({ level, muted }: AppVolume) => ({
  version: VOLUME_VERSION,
  level: clampVolume(level),
  muted,
});

/** Hearing is not linear: the cube makes the steps of a slider sound even. */
export const elementGain = (level: number): number => clampVolume(level) ** 3;

export const volumeProduct = (...factors: number[]): number =>
  factors.reduce((product, factor) => product * (Number.isFinite(factor) ? limit(factor) : 1), 1);

export const useVolume = create<AppVolume>()(() =>
  features.inAppVolume ? kept(KEY, readVolume) : DEFAULT_VOLUME,
);

let saving = false;

function change(rule: (volume: AppVolume) => AppVolume): void {
  const before = useVolume.getState();
  const { level, muted } = rule(before);
  if (level === before.level && muted === before.muted) return;
  useVolume.setState({ level, muted });
  // Changes within the delay share the one write, which takes the last of them.
  if (saving) return;
  saving = true;
  setTimeout(() => {
    saving = false;
    keep(KEY, savedVolume(useVolume.getState()));
  }, SAVE_DELAY_MS);
}

export const setVolumeLevel = (level: number): void => change((volume) => withLevel(volume, level));
export const stepAppVolume = (direction: number): void => change((volume) => stepVolume(volume, direction));
export const toggleAppMute = (): void => change(toggleMute);
export const setAppMuted = (muted: boolean): void =>
  change((volume) => {
    if (muted) return { ...volume, muted: true };
    return volume.muted || volume.level === 0 ? toggleMute(volume) : volume;
  });

export const reportVolume = (muted: boolean) =>
  reportedVolume(features.inAppVolume ? useVolume.getState() : null, muted);

/** Tells the audible level now and after each change. */
export function followAppVolume(listener: (level: number) => void): () => void {
  if (!features.inAppVolume) return () => {};
  listener(audibleLevel(useVolume.getState()));
  return useVolume.subscribe((volume) => listener(audibleLevel(volume)));
}
