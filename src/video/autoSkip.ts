import { inGroupPlay } from '@/playback/groupGates';
import {
  type AutoSkipEvent,
  autoRanges,
  JELLYFIN_SKIP_SCOPE,
  skippedNow,
  transitionAutoSkip,
  undoneRange,
} from '@/playback/skipRules';
import { isLive, playerState, setPlayerState, usePlayerStore } from '@/playback/store';
import { skipChoices } from '@/settings/skip';
import { useToastStore } from '@/ui/toast';

function ranges() {
  const { segments = [], external } = playerState().now ?? {};
  return autoRanges(segments, {
    choices: skipChoices(),
    scope: external?.skip?.scope ?? JELLYFIN_SKIP_SCOPE,
    defaults: external?.skip?.defaults,
  });
}

/** Skips the parts of a title that the viewer never wants to see. */
export class AutoSkip {
  private toastId = 0;

  constructor(private readonly moveTo: (seconds: number) => void) {
    // Once there is nothing to undo, its button goes: it would lie over the page that follows, and take a remote's focus.
    usePlayerStore.subscribe(({ autoSkip }, before) => {
      if (before.autoSkip.phase === 'skipped' && autoSkip.phase === 'idle')
        useToastStore.getState().hide(this.toastId);
    });
  }

  at(position: number): void {
    const { now, autoSkip, status } = playerState();
    if (!now?.segments.length && autoSkip.phase === 'idle') return;
    const allowed = !isLive(now) && !inGroupPlay() && status !== 'error' && status !== 'loading';
    this.send({ type: 'time', position, ranges: ranges(), allowed, now: Date.now() });
  }

  /** Where the viewer went by hand nothing is skipped. */
  sought(target: number): void {
    this.send({ type: 'userSeek', target, ranges: ranges() });
  }

  private send(event: AutoSkipEvent): void {
    const previous = playerState().autoSkip;
    const next = transitionAutoSkip(previous, event);
    if (next === previous) return;
    setPlayerState({ autoSkip: next });
    const skipped = skippedNow(previous, next);
    const undone = undoneRange(previous, next);
    if (skipped) {
      this.moveTo(skipped.end);
      this.toastId = useToastStore.getState().show(`Skipped ${skipped.title}`, {
        icon: 'forward.fill',
        action: { label: 'Undo', onPress: () => this.send({ type: 'undo' }) },
      });
    } else if (undone) this.moveTo(undone.start);
  }
}
