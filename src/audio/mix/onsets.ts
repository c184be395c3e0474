import { createRealFft } from './fft';
import type { Slicer } from './slicer';

// How strongly something new begins at each moment of a song, in all of its sound and in its bass alone.

const BANDS = 36;
const LOWEST_HZ = 30;
const HIGHEST_HZ = 5000;
const GAIN = 20;
const WINDOW_S = 0.0464;
const DETREND_S = 0.4;

export type Onsets = { full: Float64Array; low: Float64Array };

/** Samples from one frame to the next: 128 at a rate of 11,025. */
export const hopOf = (rate: number): number => Math.max(16, Math.round((rate * 128) / 11025));

/** Takes the slow part away: what stays is above the mean of its surroundings. */
function detrend(values: Float64Array, radius: number): Float64Array {
  const sums = new Float64Array(values.length + 1);
  for (let i = 0; i < values.length; i++) sums[i + 1] = (sums[i] as number) + (values[i] as number);
  return values.map((value, i) => {
    const [from, to] = [Math.max(0, i - radius), Math.min(values.length, i + radius + 1)];
    return Math.max(0, value - ((sums[to] as number) - (sums[from] as number)) / (to - from));
  });
}

/** For each bin of the spectrum its band, or -1. */
function bandsOf(rate: number, size: number, top: number): Int8Array {
  return Int8Array.from({ length: size / 2 + 1 }, (_, k) => {
    const hertz = (k * rate) / size;
    if (hertz < LOWEST_HZ || hertz >= top) return -1;
    return Math.min(BANDS - 1, Math.floor((BANDS * Math.log(hertz / LOWEST_HZ)) / Math.log(top / LOWEST_HZ)));
  });
}

/** Null when the work was stopped. */
export async function onsetEnvelopes(
  samples: Float32Array,
  rate: number,
  slicer: Slicer,
): Promise<Onsets | null> {
  const hop = hopOf(rate);
  const size = 2 ** Math.ceil(Math.log2(rate * WINDOW_S));
  const fft = createRealFft(size);
  const hann = Float64Array.from({ length: size }, (_, i) => 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / size));
  const top = Math.min(HIGHEST_HZ, (rate / 2) * 0.95);
  const bandOf = bandsOf(rate, size, top);
  const lowBands = Math.max(1, Math.ceil((BANDS * Math.log(5)) / Math.log(top / LOWEST_HZ)));

  const frames = Math.floor(samples.length / hop) + 1;
  const full = new Float64Array(frames);
  const low = new Float64Array(frames);
  const frame = new Float32Array(size);
  const spectrum = new Float32Array(size / 2 + 1);
  let bands = new Float64Array(BANDS);
  let before = new Float64Array(BANDS);

  for (let j = 0; j < frames; j++) {
    if (await slicer.step()) return null;
    const start = j * hop - size / 2;
    for (let i = 0; i < size; i++) frame[i] = (samples[start + i] ?? 0) * (hann[i] as number);
    fft.magnitudes(frame, spectrum);
    bands.fill(0);
    for (let k = 0; k < spectrum.length; k++) {
      const band = bandOf[k] as number;
      if (band >= 0) bands[band] = (bands[band] as number) + (spectrum[k] as number);
    }
    for (let band = 0; band < BANDS; band++) {
      const value = Math.log(1 + GAIN * (bands[band] as number));
      bands[band] = value;
      const rise = value - (before[band] as number);
      if (j === 0 || rise <= 0) continue;
      full[j] = (full[j] as number) + rise;
      if (band < lowBands) low[j] = (low[j] as number) + rise;
    }
    [bands, before] = [before, bands];
  }
  const radius = Math.max(1, Math.round((DETREND_S * rate) / hop));
  return { full: detrend(full, radius), low: detrend(low, radius) };
}
