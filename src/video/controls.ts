import { controlGate, inGroupPlay, togglePauses } from '@/playback/groupGates';
import type { PlaySnapshot, ProgressEvent } from '@/playback/reports';
import {
  type AutoSkipEvent,
  autoRanges,
  JELLYFIN_SKIP_SCOPE,
  skippedNow,
  transitionAutoSkip,
  undoneRange,
} from '@/playback/skipRules';
import { isLive, playerState, setPlayerState } from '@/playback/store';
import { secondsToTicks } from '@/playback/ticks';
import { TitleReports } from '@/playback/titleReports';
import { reportVolume } from '@/playback/volume';
import { skipChoices } from '@/settings/skip';
import { toast } from '@/ui/toast';
import { getEngine } from './engine';

/** A seek never lands on the very end, where the title would be over. */
const END_GAP_S = 0.5;

/** The controls of a loaded video, whatever kind of title it is, and the skipping of its marked parts. */
export class VideoControls {
  protected readonly engine = getEngine();
  protected readonly reports = new TitleReports(() => this.snapshot(), 'player');

  /** Controls that no group can take over: with them the group drives this device. */
  readonly direct = {
    play: () => this.engine.play(),
    pause: () => this.engine.pause(),
    seek: (seconds: number) => this.moveTo(seconds),
    rate: (rate: number) => {
      this.engine.setRate(rate);
      setPlayerState({ rate });
    },
    position: () => this.position(),
  };

  /** The engine knows best, but not while it has nothing loaded. */
  protected position = (): number => this.engine.position || playerState().position;

  private snapshot(): PlaySnapshot {
    const { now, playing, muted, rate } = playerState();
    return {
      positionTicks: secondsToTicks(this.position()),
      isPaused: !playing,
      ...reportVolume(muted),
      playbackRate: rate,
      audioStreamIndex: now?.plan.audioIndex,
      subtitleStreamIndex: now?.plan.subtitleIndex,
      queue: [now?.item.Id, now?.next?.Id].flatMap((id) => (id ? [id] : [])),
    };
  }

  togglePlay(): void {
    if (togglePauses(playerState().playing)) this.pause();
    else this.resume();
  }

  resume(): void {
    if (!controlGate.intercept({ action: 'play' })) this.direct.play();
  }

  pause(): void {
    if (!controlGate.intercept({ action: 'pause' })) this.direct.pause();
  }

  seekTo(seconds: number): void {
    if (isLive(playerState().now)) return;
    const target = Math.max(0, this.beforeEnd(seconds));
    if (controlGate.intercept({ action: 'seek', position: target })) return;
    this.moveTo(target);
    this.autoSkip({ type: 'userSeek', target, ranges: this.autoRanges() });
  }

  skip(seconds: number): void {
    this.seekTo(this.position() + seconds);
  }

  setRate(rate: number): void {
    if (!controlGate.intercept({ action: 'rate', rate })) this.direct.rate(rate);
  }

  setMuted(muted: boolean): void {
    if (muted === playerState().muted) return;
    this.engine.setMuted(muted);
    setPlayerState({ muted });
    this.reportNow('VolumeChange');
  }

  toggleMuted(): void {
    this.setMuted(!playerState().muted);
  }

  reportNow(event: ProgressEvent = 'TimeUpdate'): void {
    this.reports.tick(event);
  }

  startPip(): void {
    this.engine.startPip();
  }

  get pipSupported(): boolean {
    return this.engine.pipSupported;
  }

  private beforeEnd(seconds: number): number {
    const { duration } = playerState();
    return duration > 0 ? Math.min(seconds, duration - END_GAP_S) : seconds;
  }

  private moveTo(position: number): void {
    this.engine.seekTo(position);
    setPlayerState({ position });
    this.reportNow('Seek');
  }

  // Parts that are skipped by themselves

  private autoRanges() {
    const { segments = [], external } = playerState().now ?? {};
    return autoRanges(segments, {
      choices: skipChoices(),
      scope: external?.skip?.scope ?? JELLYFIN_SKIP_SCOPE,
      defaults: external?.skip?.defaults,
    });
  }

  protected autoSkipAt(position: number): void {
    const { now, autoSkip, status } = playerState();
    if (!now?.segments.length && autoSkip.phase === 'idle') return;
    const allowed = !isLive(now) && !inGroupPlay() && status !== 'error' && status !== 'loading';
    this.autoSkip({ type: 'time', position, ranges: this.autoRanges(), allowed, now: Date.now() });
  }

  private autoSkip(event: AutoSkipEvent): void {
    const previous = playerState().autoSkip;
    const next = transitionAutoSkip(previous, event);
    if (next === previous) return;
    setPlayerState({ autoSkip: next });
    const skipped = skippedNow(previous, next);
    const undone = undoneRange(previous, next);
    if (skipped) {
      this.moveTo(this.beforeEnd(skipped.end));
      toast(`Skipped ${skipped.title}`, {
        icon: 'forward.fill',
        action: { label: 'Undo', onPress: () => this.autoSkip({ type: 'undo' }) },
      });
    } else if (undone) this.moveTo(undone.start);
  }
}
