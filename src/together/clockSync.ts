/** Times of one exchange in ms: left here, arrived there, left there, arrived here. Each side by its own clock. */
export type ClockSample = { t0: number; t1: number; t2: number; t3: number };

/** `offset`: the other clock minus this one. `spread`: by how much the offsets in use differ. */
export type ClockEstimate = {
  offset: number;
  rtt: number;
  spread: number;
  samples: number;
  used: number;
  minRtt: number;
};

const RTT_SLACK = 5;
const SLOWEST_MS = 10_000;
/** So many samples tell the time, also where they weren't quick. */
const NEEDED = 3;

const measure = ({ t0, t1, t2, t3 }: ClockSample) => ({
  offset: (t1 - t0 + (t2 - t3)) / 2,
  rtt: t3 - t0 - (t2 - t1),
});

export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  const at = (place: number) => sorted[Math.floor(place)] ?? Number.NaN;
  return (at((sorted.length - 1) / 2) + at(sorted.length / 2)) / 2;
}

/** Milliseconds since 1970; NaN for what is no time. */
export const isoToMs = (text: string | null | undefined): number => Date.parse(text ?? '');

/** How far another device's clock is from this one's. Quick exchanges tell it best. */
export class ClockSync {
  private samples: { offset: number; rtt: number }[] = [];

  constructor(private readonly keep = 32) {}

  get count(): number {
    return this.samples.length;
  }

  /** Null when the sample can't be right. */
  add(times: ClockSample) {
    const sample = measure(times);
    if (!Number.isFinite(sample.offset) || !(sample.rtt >= 0 && sample.rtt <= SLOWEST_MS)) return null;
    this.samples = [...this.samples, sample].slice(-this.keep);
    return sample;
  }

  estimate(): ClockEstimate | null {
    const byRtt = [...this.samples].sort((a, b) => a.rtt - b.rtt);
    const minRtt = byRtt[0]?.rtt;
    if (minRtt === undefined) return null;
    const cut = minRtt + Math.max(RTT_SLACK, minRtt / 2);
    const fast = byRtt.filter(({ rtt }) => rtt <= cut).length;
    const used = byRtt.slice(0, Math.max(fast, NEEDED));
    const offsets = used.map(({ offset }) => offset);
    return {
      offset: median(offsets),
      rtt: median(used.map(({ rtt }) => rtt)),
      spread: Math.max(...offsets) - Math.min(...offsets),
      samples: byRtt.length,
      used: used.length,
      minRtt,
    };
  }
}
