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

  function transform(): void {
    for (let span = 1; span < half; span *= 2) {
      // The turn of a step in the half-sized transform is two steps in the tables.
      const stride = half / span;
      for (let start = 0; start < half; start += 2 * span) {
        for (let k = 0; k < span; k++) {
          const [a, b] = [start + k, start + k + span];
          const [wr, wi] = [cos[k * stride] as number, sin[k * stride] as number];
          const [br, bi] = [re[b] as number, im[b] as number];
          const tr = br * wr - bi * wi;
          const ti = br * wi + bi * wr;
          re[b] = (re[a] as number) - tr;
          im[b] = (im[a] as number) - ti;
          re[a] = (re[a] as number) + tr;
          im[a] = (im[a] as number) + ti;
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
      const [r0, i0] = [re[0] as number, im[0] as number];
      output[0] = Math.abs(r0 + i0);
      output[half] = Math.abs(r0 - i0);
      for (let k = 1; k < half; k++) {
        const [ar, ai] = [re[k] as number, im[k] as number];
        const [br, bi] = [re[half - k] as number, -(im[half - k] as number)];
        const [er, ei] = [(ar + br) / 2, (ai + bi) / 2];
        const [or, oi] = [(ai - bi) / 2, (br - ar) / 2];
        const [wr, wi] = [cos[k] as number, sin[k] as number];
        const [x, y] = [er + or * wr - oi * wi, ei + or * wi + oi * wr];
        output[k] = Math.sqrt(x * x + y * y);
      }
    },
  };
}
