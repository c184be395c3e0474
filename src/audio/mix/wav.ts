const HEAD_BYTES = 8;
/** A header is never longer than this. */
const SEARCHED_BYTES = 65_536;
const [PCM, EXTENSIBLE] = [1, 65_534];

type Format = { channels: number; sampleRate: number };
export type Pcm = { sampleRate: number; samples: Float32Array };

/** The size that a streamed file names is a guess: the samples run to the end. */
function decode(view: DataView, start: number, { channels, sampleRate }: Format): Pcm | null {
  const samples = new Float32Array(Math.floor((view.byteLength - start) / (2 * channels)));
  for (let frame = 0; frame < samples.length; frame++) {
    let sum = 0;
    for (let channel = 0; channel < channels; channel++)
      sum += view.getInt16(start + 2 * (frame * channels + channel), true);
    samples[frame] = sum / (32_768 * channels);
  }
  return samples.length ? { sampleRate, samples } : null;
}

/** The sound of a 16-bit WAV file as one channel from -1 to 1; null for anything else. */
export function readWav(bytes: Uint8Array): Pcm | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const textAt = (at: number) => String.fromCharCode(...bytes.subarray(at, at + 4));
  if (bytes.length < 12 || textAt(0) !== 'RIFF' || textAt(8) !== 'WAVE') return null;
  let format: Format | null = null;
  for (let at = 12; at + HEAD_BYTES <= bytes.length && at < SEARCHED_BYTES; ) {
    const [id, size, body] = [textAt(at), view.getUint32(at + 4, true), at + HEAD_BYTES];
    if (id === 'data') return format && decode(view, body, format);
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
