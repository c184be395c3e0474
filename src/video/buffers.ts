import type { BufferOptions } from '@/platform/video';
import type { EngineSource } from './engineEvents';

const GIB = 1024 ** 3;
const MIB = 1024 ** 2;
/** How far ahead a title without a length is loaded whole. */
const UNKNOWN_LENGTH_SECONDS = 14_400;
const SMALL_DEVICE_BUFFER_BYTES = 40 * MIB;
const MID_DEVICE_BUFFER_BYTES = 64 * MIB;
const STREAMING_SECONDS = 20;

function usualBufferBytes(totalMemory: number | null): number {
  if (!totalMemory || totalMemory < 3 * GIB) return MID_DEVICE_BUFFER_BYTES;
  return (totalMemory < 6 * GIB ? 160 : 200) * MIB;
}

const bufferOptions = (seconds: number, maxBytes: number | null): BufferOptions => ({
  preferredForwardBufferDuration: seconds,
  minBufferForPlayback: 2,
  waitsToMinimizeStalling: true,
  ...(maxBytes && { maxBufferBytes: maxBytes, prioritizeTimeOverSizeThreshold: false }),
});

export function nativeBufferOptions(
  { loadAhead, readAhead }: Pick<EngineSource, 'loadAhead' | 'readAhead'>,
  totalMemory: number | null,
  lite = false,
  heapLimit: number | null = null,
): BufferOptions {
  const isWhole = !!loadAhead && !readAhead;
  const wanted = lite ? SMALL_DEVICE_BUFFER_BYTES : usualBufferBytes(totalMemory);
  const most = heapLimit ? Math.min(wanted, Math.round(heapLimit / 3)) : wanted;
  // Streaming ahead by seconds needs a limit in bytes only where memory is short.
  const isLimited = isWhole || most <= MID_DEVICE_BUFFER_BYTES;
  const length = loadAhead?.durationSeconds
    ? Math.ceil(loadAhead.durationSeconds) + 60
    : UNKNOWN_LENGTH_SECONDS;
  return bufferOptions(readAhead || (isWhole ? length : STREAMING_SECONDS), isLimited ? most : null);
}

/** For the small players of a home page. */
export const previewBufferOptions = (): BufferOptions => bufferOptions(10, 8 * MIB);
