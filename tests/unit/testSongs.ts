export const RATE = 11_025;

type Made = {
  bpm: number;
  /** When the first beat sounds. */
  first: number;
  seconds: number;
  /** Silence before and after. */
  from?: number;
  to?: number;
  fadeFrom?: number;
};

/** A made song: a kick on each beat, a quiet hat between them, and a chord below. */
export function song({ bpm, first, seconds, from = 0, to = seconds, fadeFrom = to }: Made): Float32Array {
  const period = 60 / bpm;
  return Float32Array.from({ length: Math.round(seconds * RATE) }, (_, i) => {
    const at = i / RATE;
    if (at < from || at >= to) return 0;
    const sinceBeat = (((at - first) % period) + period) % period;
    const sinceHat = (sinceBeat + period / 2) % period;
    const kick =
      0.8 *
      Math.exp(-sinceBeat * 18) *
      Math.sin(2 * Math.PI * (50 + 60 * Math.exp(-sinceBeat * 40)) * sinceBeat);
    const hat = 0.08 * Math.exp(-sinceHat * 60) * Math.sin(i * i * 12.9898);
    const chord = 0.05 * (Math.sin(2 * Math.PI * 220 * at) + Math.sin(2 * Math.PI * 277 * at));
    const fade = at > fadeFrom ? 1 - (at - fadeFrom) / (to - fadeFrom) : 1;
    return (kick + hat + chord) * fade ** 2;
  });
}
