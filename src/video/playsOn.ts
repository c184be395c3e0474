import { secondsToTicks } from '@/api/ticks';
import { isPlayedAt } from '@/outbox/rules';
import { controlGate, groupAutoplays } from '@/playback/groupGates';
import { endPlaysNext, nextUpModeOf, nextUpStartsAt } from '@/playback/nextUp';
import { playerState, setPlayerState } from '@/playback/store';
import { usePlaybackSettings } from '@/settings/playback';
import { toast } from '@/ui/toast';
import { videoPosition } from './snapshot';
import type { VideoSource } from './source';
import type { Stage } from './stage';

/** From one title to the next. */
export class PlaysOn {
  private dismissal: { source: VideoSource | null; at: number } | null = null;
  /** How many titles on the viewer wants to be. */
  private steps = 0;

  constructor(private readonly stage: Stage) {}

  /** The viewer wants no next title this time, as of this place. */
  dismiss(at: number): void {
    this.dismissal = { source: this.stage.source, at };
  }

  /** Each call counts, also while the title before is still coming. */
  async next(): Promise<void> {
    this.steps++;
    if (this.steps > 1) return;
    let started: Promise<void> | undefined;
    try {
      for (; this.steps > 0; this.steps--) {
        const { picked } = playerState();
        const next = await this.stage.source?.next();
        if (!next || playerState().picked !== picked) break;
        started = this.start(next);
      }
    } finally {
      this.steps = 0;
    }
    await started;
  }

  private start(next: VideoSource): Promise<void> {
    const { now, duration } = playerState();
    const credits = now && nextUpModeOf(now) === 'credits' ? nextUpStartsAt(now.segments, duration) : null;
    const isWatched = credits !== null && videoPosition() >= credits;
    return this.stage.start(next, { watchedTicks: isWatched ? now?.item.RunTimeTicks : null });
  }

  ended(): void {
    const { now, duration } = playerState();
    if (!now) return;
    if (this.stage.source?.endless) {
      this.stage.broke('ended');
      return;
    }
    if (now.item.RunTimeTicks && !isPlayedAt(secondsToTicks(videoPosition()), now.item.RunTimeTicks))
      toast('This file ends early. It may be incomplete.');
    const mode = nextUpModeOf(now);
    const goesOn = endPlaysNext({
      mode,
      autoplay: usePlaybackSettings.getState().autoplayNext,
      hasNext: !!now.next,
      startsAt: nextUpStartsAt(now.segments, duration, mode),
      dismissedAt: this.dismissal?.source === this.stage.source ? (this.dismissal?.at ?? null) : null,
    });
    if (goesOn && groupAutoplays()) {
      void this.next();
      return;
    }
    setPlayerState({ status: 'ended', playing: false });
    if (!controlGate.active) void this.stage.stop();
  }
}
