import type { NearbyAddress } from './native';
import type { StreamWarning } from './records';
import type { Member } from './wire';

// How many guests can have the host's file at once. In megabits a second.

const PATH_BUDGET_MBPS = { wifi: 80, ethernet: 150, hotspot: 30 };
export type HostPath = keyof typeof PATH_BUDGET_MBPS;
const USABLE_SHARE = 0.8;
const DEFAULT_BITRATE_MBPS = 8;
const LARGE_FILE_MBPS = 15;

export function hostPath(addresses: readonly NearbyAddress[], hotspot: boolean): HostPath {
  const has = (kind: NearbyAddress['kind']) => addresses.some((it) => it.kind === kind);
  if (hotspot || has('hotspot')) return 'hotspot';
  if (has('wifi')) return 'wifi';
  return has('ethernet') ? 'ethernet' : 'hotspot';
}

/** Null where the file's size or its length isn't known. */
export const bytesPerSecond = (bytes: number | null, runTimeTicks: number | null | undefined) =>
  bytes && runTimeTicks && bytes > 0 && runTimeTicks > 0 ? bytes / (runTimeTicks / 1e7) : null;

const streamBudget = (path: HostPath, mbps: number | null): number =>
  Math.max(1, Math.floor((PATH_BUDGET_MBPS[path] * USABLE_SHARE) / (mbps || DEFAULT_BITRATE_MBPS)));

export const streamingFromHost = (members: readonly Member[]): number =>
  members.filter(({ away, local, server }) => !away && !local && !server).length;

type Streams = { path: HostPath; mbps: number | null; streaming: number };

export function streamWarning({ path, mbps, streaming }: Streams): StreamWarning | null {
  if (streaming <= 0) return null;
  const budget = streamBudget(path, mbps);
  const isHotspot = path === 'hotspot';
  if (streaming > budget) {
    const from = isHotspot ? 'your hotspot' : 'you';
    const people = budget === 1 ? 'person stream' : 'people stream';
    return {
      tone: 'warning',
      text: `More than ${budget} ${people} from ${from}. Playback may stutter. Ask them to download first.`,
    };
  }
  if (isHotspot)
    return {
      tone: 'note',
      text: `Guests on your hotspot should download the video first. Streaming from your phone works for ${budget} guest${budget === 1 ? '' : 's'} at most.`,
    };
  return (mbps ?? 0) > LARGE_FILE_MBPS
    ? {
        tone: 'note',
        text: 'This file is large. Guests should download it, or the group should use a lower quality download.',
      }
    : null;
}
