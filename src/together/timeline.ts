/** At `hostTime` (ms by the group's clock) the film stood at `position` (seconds). */
export type Anchor = { playing: boolean; rate: number; hostTime: number; position: number };

export const positionAt = ({ playing, rate, hostTime, position }: Anchor, time: number): number =>
  playing ? Math.max(0, position + ((time - hostTime) / 1000) * rate) : position;

/** Errors and leads in seconds of the film, times in milliseconds. */
export type DriftOptions = {
  /** A correction starts above this; in the fine window after a jump above `fineAbove`. */
  rateAbove: number;
  fineAbove: number;
  fineWindow: number;
  /** A nudge goes on until the player is so far past the target. */
  overshoot: number;
  seekAbove: number;
  /** Changes of the speed, as a part of it. */
  smallNudge: number;
  maxNudge: number;
  bigNudgeAbove: number;
  /** A jump lands so far ahead, because the player needs a moment. */
  seekLead: number;
  seekCooldown: number;
  /** False for a player that can't change its speed: it only jumps. */
  nudge: boolean;
  /** The lead learns from how far each jump missed. */
  learnLead: boolean;
};

export const DEFAULT_DRIFT: DriftOptions = {
  rateAbove: 0.15,
  fineAbove: 0.04,
  fineWindow: 8000,
  overshoot: 0.01,
  seekAbove: 1,
  smallNudge: 0.03,
  maxNudge: 0.06,
  bigNudgeAbove: 0.4,
  seekLead: 0.1,
  seekCooldown: 1500,
  nudge: true,
  learnLead: false,
};

export const SEEK_ONLY_DRIFT: DriftOptions = {
  ...DEFAULT_DRIFT,
  rateAbove: 0.12,
  fineAbove: 0.12,
  fineWindow: 0,
  seekLead: 0.43,
  seekCooldown: 2500,
  nudge: false,
  learnLead: true,
};

const LONGEST_LEAD_S = 1.5;
const SLOWEST_RATE = 0.25;

export type DriftDecision =
  { kind: 'none' } | { kind: 'seek'; position: number } | { kind: 'rate'; rate: number };

/** Leaves a player alone, plays it a little faster or slower for a while, or lets it jump. */
export class DriftCorrector {
  private direction = 0;
  private nudging = false;
  private learning = false;
  private seekAt = Number.NEGATIVE_INFINITY;
  private lead: number;

  constructor(private readonly options = DEFAULT_DRIFT) {
    this.lead = options.seekLead;
  }

  get seekLead(): number {
    return this.lead;
  }

  get isNudging(): boolean {
    return this.nudging;
  }

  /** A jump that somebody else made. */
  noteSeek(now: number): void {
    this.seekAt = now;
    this.nudging = false;
    this.learning = false;
  }

  /** `now`: by this device's own clock. */
  decide(look: { expected: number; actual: number; groupRate: number; now: number }): DriftDecision {
    const { expected, groupRate, now } = look;
    const { options } = this;
    const since = now - this.seekAt;
    if (since < options.seekCooldown) return { kind: 'none' };
    const error = expected - look.actual;
    const size = Math.abs(error);
    if (this.learning) {
      this.learning = false;
      const missed = this.lead + error / Math.max(groupRate, SLOWEST_RATE);
      this.lead = Math.min(LONGEST_LEAD_S, Math.max(0, missed));
    }
    const isFine = since < options.seekCooldown + options.fineWindow;
    const threshold = isFine ? Math.min(options.fineAbove, options.rateAbove) : options.rateAbove;
    if (size > options.seekAbove || (!options.nudge && size > threshold)) {
      this.noteSeek(now);
      this.learning = options.learnLead;
      return { kind: 'seek', position: Math.max(0, expected + this.lead * groupRate) };
    }
    return options.nudge ? this.decideRate(error, threshold, groupRate) : { kind: 'none' };
  }

  private decideRate(error: number, threshold: number, groupRate: number): DriftDecision {
    const { overshoot, bigNudgeAbove, maxNudge, smallNudge } = this.options;
    const size = Math.abs(error);
    const goesOn = this.nudging && error * this.direction > -overshoot;
    if (!goesOn && size <= threshold) {
      const wasNudging = this.nudging;
      this.nudging = false;
      return wasNudging ? { kind: 'rate', rate: groupRate } : { kind: 'none' };
    }
    if (!goesOn) this.direction = Math.sign(error);
    this.nudging = true;
    const change = 1 + this.direction * (size > bigNudgeAbove ? maxNudge : smallNudge);
    return { kind: 'rate', rate: Math.round(groupRate * change * 1000) / 1000 };
  }
}
