import { device } from '@/platform/device';
import { type LiteMode, usePlaybackSettings } from './playback';

// Lite mode spares devices with little memory.

const SMALL_MEMORY = 1.5 * 1024 ** 3;
/** The browser build counts as the Android app, too. */
const PLATFORM = 'android';

const isSmallDevice = (platform: string, totalMemory: number | null): boolean =>
  platform === 'android' && !!totalMemory && totalMemory < SMALL_MEMORY;

export const liteActive = (mode: LiteMode, platform: string, totalMemory: number | null): boolean =>
  mode === 'auto' ? isSmallDevice(platform, totalMemory) : mode === 'on';

export function liteLabel(mode: LiteMode, autoIsOn: boolean): string {
  if (mode !== 'auto') return mode === 'on' ? 'On' : 'Off';
  return autoIsOn ? 'Auto (on)' : 'Auto (off)';
}

const activeHere = ({ liteMode }: { liteMode: LiteMode }) =>
  liteActive(liteMode, PLATFORM, device.totalMemory);

export const liteNow = (): boolean => activeHere(usePlaybackSettings.getState());
export const useLite = (): boolean => usePlaybackSettings(activeHere);
