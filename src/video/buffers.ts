import type { BufferOptions } from '@/platform/video';

const GIB = 1024 ** 3;
const MIB = 1024 ** 2;
/** How far ahead a title without a length is loaded whole. */
const UNKNOWN_LENGTH_SECONDS = 14_400;
const SMALL_DEVICE_BUFFER_BYTES = 40 * MIB;
const MID_DEVICE_BUFFER_BYTES = 64 * MIB;
const STREAMING_SECONDS = 20;

export type BufferInput = {
  /** Load the video to its end while it plays. */
  wholeVideo: boolean;
  durationSeconds: number | null;
  live: boolean;
  /** A fixed number of seconds, for files of a nearby device. */
  readAhead?: number | null;
};

export const bufferInputOf = (source: {
  loadAhead?: { durationSeconds: number } | null;
  readAhead?: number | null;
}): BufferInput => ({
  wholeVideo: !!source.loadAhead,
  durationSeconds: source.loadAhead?.durationSeconds ?? null,
  live: false,
  readAhead: source.readAhead,
});

const loadsWholeVideo = ({ wholeVideo, live, readAhead }: BufferInput): boolean =>
  wholeVideo && !live && !readAhead;

function androidBufferBytes(totalMemory: number | null): number {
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
  input: BufferInput,
  platform: string,
  totalMemory: number | null,
  lite = false,
  heapLimit: number | null = null,
): BufferOptions {
  const whole = loadsWholeVideo(input);
  const wanted = lite ? SMALL_DEVICE_BUFFER_BYTES : androidBufferBytes(totalMemory);
  const most = heapLimit ? Math.min(wanted, Math.round(heapLimit / 3)) : wanted;
  // Streaming ahead by seconds needs a limit in bytes only where memory is short.
  const limited = platform === 'android' && (whole || most <= MID_DEVICE_BUFFER_BYTES);
  const { durationSeconds, readAhead } = input;
  const length = durationSeconds ? Math.ceil(durationSeconds) + 60 : UNKNOWN_LENGTH_SECONDS;
  return bufferOptions(readAhead || (whole ? length : STREAMING_SECONDS), limited ? most : null);
}

/** For the small players of a home page. */
export const previewBufferOptions = (platform: string): BufferOptions =>
  bufferOptions(10, platform === 'android' ? 8 * MIB : null);
