import { PCM_SAMPLE_RATE } from '@/playback/songStream';
import type { Slicer } from './slicer';

const HEAD_BYTES = 8;
/** A header is never longer than this. */
const SEARCHED_BYTES = 65_536;
const [PCM, EXTENSIBLE] = [1, 65_534];
/** Frames from one look at the clock to the next. */
const BATCH = 4096;

type Format = { channels: number; sampleRate: number };
export type Pcm = { sampleRate: number; samples: Float32Array };

/** Where the samples begin, and what they are; null for what this can't read. */
function formatOf(bytes: Uint8Array): (Format & { start: number }) | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const textAt = (at: number) => String.fromCharCode(...bytes.subarray(at, at + 4));
  // Jellyfin sends the bare samples that it was asked for, under the name of a WAV file.
  if (textAt(0) !== 'RIFF') return { channels: 1, sampleRate: PCM_SAMPLE_RATE, start: 0 };
  if (textAt(8) !== 'WAVE') return null;
  let format: Format | null = null;
  for (let at = 12; at + HEAD_BYTES <= bytes.length && at < SEARCHED_BYTES; ) {
    const [id, size, body] = [textAt(at), view.getUint32(at + 4, true), at + HEAD_BYTES];
    if (id === 'data') return format && { ...format, start: body };
    if (id === 'fmt ') {
      if (body + 16 > bytes.length) return null;
      const [tag, channels] = [view.getUint16(body, true), view.getUint16(body + 2, true)];
      const [sampleRate, bits] = [view.getUint32(body + 4, true), view.getUint16(body + 14, true)];
      if ((tag !== PCM && tag !== EXTENSIBLE) || bits !== 16 || channels < 1 || sampleRate < 4000)
        return null;
      format = { channels, sampleRate };
    }
    at = body + size + (size % 2);
  }
  return null;
}

/** 16-bit sound as one channel from -1 to 1; null for anything else, and when the work was stopped. */
export async function readWav(bytes: Uint8Array, slicer: Slicer): Promise<Pcm | null> {
  const format = formatOf(bytes);
  if (!format) return null;
  const { channels, sampleRate, start } = format;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  // The size that a streamed file names is a guess: the samples run to the end.
  const samples = new Float32Array(Math.floor((bytes.length - start) / (2 * channels)));
  for (let frame = 0; frame < samples.length; frame++) {
    if (frame % BATCH === 0 && (await slicer.step())) return null;
    let sum = 0;
    for (let channel = 0; channel < channels; channel++)
      sum += view.getInt16(start + 2 * (frame * channels + channel), true);
    samples[frame] = sum / (32_768 * channels);
  }
  return samples.length ? { sampleRate, samples } : null;
}
