export type RealFft = {
  size: number;
  /** Magnitudes of the bins 0 to size / 2, not normalised. */
  magnitudes(frame: Float32Array, output: Float32Array): void;
};

const isPowerOfTwo = (size: number) => Number.isInteger(size) && (size & (size - 1)) === 0;

/** The real frame goes through a complex transform of half its size: even samples as real parts, odd as imaginary. */
export function createRealFft(size: number): RealFft {
  if (size < 4 || !isPowerOfTwo(size)) throw new Error('FFT size must be a power of two');
  const half = size / 2;
  const reversed = new Uint32Array(half);
  for (let i = 1; i < half; i++) reversed[i] = ((reversed[i >> 1] ?? 0) >> 1) | (i & 1 ? half >> 1 : 0);
  const cos = Float64Array.from({ length: half }, (_, k) => Math.cos((2 * Math.PI * k) / size));
  const sin = Float64Array.from({ length: half }, (_, k) => -Math.sin((2 * Math.PI * k) / size));
  const re = new Float64Array(half);
  const im = new Float64Array(half);

  // The phone's engine interprets this: no arrays are taken apart here, and the first step has no turns to multiply.
  function transform(): void {
    for (let a = 0; a < half; a += 2) {
      const r = re[a + 1] as number;
      const i = im[a + 1] as number;
      re[a + 1] = (re[a] as number) - r;
      im[a + 1] = (im[a] as number) - i;
      re[a] = (re[a] as number) + r;
      im[a] = (im[a] as number) + i;
    }
    for (let span = 2; span < half; span *= 2) {
      // The turn of a step in the half-sized transform is two steps in the tables.
      const stride = half / span;
      for (let k = 0; k < span; k++) {
        const wr = cos[k * stride] as number;
        const wi = sin[k * stride] as number;
        for (let a = k; a < half; a += 2 * span) {
          const b = a + span;
          const br = re[b] as number;
          const bi = im[b] as number;
          const r = br * wr - bi * wi;
          const i = br * wi + bi * wr;
          const ar = re[a] as number;
          const ai = im[a] as number;
          re[b] = ar - r;
          im[b] = ai - i;
          re[a] = ar + r;
          im[a] = ai + i;
        }
      }
    }
  }

  return {
    size,
    magnitudes(frame, output) {
      for (let i = 0; i < half; i++) {
        const at = reversed[i] as number;
        re[at] = frame[2 * i] as number;
        im[at] = frame[2 * i + 1] as number;
      }
      transform();
      const r0 = re[0] as number;
      const i0 = im[0] as number;
      output[0] = Math.abs(r0 + i0);
      output[half] = Math.abs(r0 - i0);
      for (let k = 1; k < half; k++) {
        const ar = re[k] as number;
        const ai = im[k] as number;
        const br = re[half - k] as number;
        const bi = -(im[half - k] as number);
        const or = (ai - bi) / 2;
        const oi = (br - ar) / 2;
        const wr = cos[k] as number;
        const wi = sin[k] as number;
        const x = (ar + br) / 2 + or * wr - oi * wi;
        const y = (ai + bi) / 2 + or * wi + oi * wr;
        output[k] = Math.sqrt(x * x + y * y);
      }
    },
  };
}
