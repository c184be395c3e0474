import { isCatalogSong } from '@/downloads/links';
import { controlGate } from '@/playback/groupGates';
import { playerState } from '@/playback/store';
import { liteNow } from '@/settings/lite';
import { usePlaybackSettings } from '@/settings/playback';
import { type FadePoint, fadeBetween, fadeGain, fadeLength, inFadeWindow, overlapDue } from './fade';
import type { MusicVolume } from './musicVolume';
import { NextMix } from './nextMix';
import { currentEntry, upcomingEntry } from './queue';
import type { Standing } from './standing';
import { audioState } from './store';

const STEP_MS = 100;

/**
 * How one song passes into the next: without a gap, faded out and in, or over each other. An album's songs always follow
 * without a gap.
 */
export class Transition {
  /** The song that plays came after one that had faded out. */
  private fadesIn = false;
  private fadingOut: string | null = null;
  /** Whether the next song was loaded so that it can sound together with this one. */
  overlaps = false;
  /** The song for which a mix was last planned. */
  private planned: string | null = null;
  private steps: ReturnType<typeof setInterval> | undefined;
  private readonly mix: NextMix;

  constructor(
    private readonly at: Standing,
    private readonly volume: MusicVolume,
    /** The next song is to be loaded in the other way. */
    private readonly overlapChanged: () => void,
  ) {
    this.mix = new NextMix(at.engine, at.streams);
    usePlaybackSettings.subscribe(({ fadeSeconds }, before) => {
      if (fadeSeconds === before.fadeSeconds) return;
      this.mix.drop();
      this.follow();
      this.mix.plan();
    });
  }

  private fade() {
    const { queue, longForm } = audioState();
    const { fadeSeconds: seconds } = usePlaybackSettings.getState();
    const entry = currentEntry(queue);
    if (!seconds || !entry) return null;
    const upcoming = upcomingEntry(queue);
    const next = upcoming && upcoming !== entry && !isCatalogSong(upcoming.item) ? upcoming : null;
    // What others choose is never faded.
    const together = this.at.shared !== null || this.volume.isGroupMuted || controlGate.active;
    const rules = { seconds, longForm, repeatOne: queue.repeat === 'one', together };
    const fadeOut = fadeBetween(entry.item, next?.item, rules);
    return { seconds, fadeOut, isPlain: !longForm && !together, next: next?.key ?? null };
  }

  /** Whether the next song is to come in over the end of this one. */
  get wantsOverlap(): boolean {
    return (
      !!this.fade()?.fadeOut && !liteNow() && playerState().rate === 1 && audioState().sleep.kind !== 'end'
    );
  }
  planMix(): void {
    this.mix.plan();
  }

  /** Another song was picked: the one that still plays is not to give way to the next one by itself. */
  hold(): void {
    this.mix.drop();
    clearInterval(this.steps);
    this.steps = undefined;
  }
  /** A song is loaded with the next one behind it, without an overlap. */
  begin(): void {
    this.hold();
    this.overlaps = false;
    this.fadesIn = false;
    this.fadingOut = null;
    this.volume.set('fade', 1);
  }
  /** `ended`: key of the song that gave way by itself. */
  change(ended: string | null): void {
    this.fadesIn = ended !== null && ended === this.fadingOut;
    this.fadingOut = null;
    this.follow();
  }

  /** For every position that the player tells, and in between where the volume moves. */
  follow(): void {
    const { engine } = this.at;
    const { playing, status, duration: known } = playerState();
    if (!engine.loaded) {
      this.fadeAt(null);
      return;
    }
    // Not before this song is heard: the next one would take the connection from it.
    if (status === 'ready' && this.wantsOverlap !== this.overlaps) this.overlapChanged();
    const fade = this.fade();
    const position = engine.livePosition;
    // Of a conversion that broke off the player knows less than there is.
    const duration = Math.max(engine.duration, known);
    const isCued = !!fade?.fadeOut && engine.cuedKey === fade.next;
    // While the last mix goes on, there is no player for the next song yet.
    if (isCued && fade.next !== this.planned) {
      this.planned = fade.next;
      this.mix.plan();
    }
    if (isCued && playing && engine.cuedReady && this.isDue(position, duration, fade.seconds)) {
      // The change of songs comes back here.
      engine.startOverlap(fadeLength(fade.seconds, duration));
      return;
    }
    this.fadeAt(
      fade && {
        position,
        duration,
        seconds: fade.seconds,
        fadeIn: this.fadesIn && fade.isPlain,
        // The players fade out themselves what overlaps.
        fadeOut: fade.fadeOut && !isCued,
      },
    );
  }

  private isDue(position: number, duration: number, seconds: number): boolean {
    return !this.mix.takesOver(position) && overlapDue(position, duration, seconds);
  }

  private fadeAt(point: FadePoint | null): void {
    const fadesOut = !!point?.fadeOut && fadeGain({ ...point, fadeIn: false }) < 1;
    this.fadingOut = fadesOut ? this.at.engine.currentKey : null;
    this.volume.set('fade', point ? fadeGain(point) : 1);
    if (point && playerState().playing && inFadeWindow(point))
      this.steps ??= setInterval(() => this.follow(), STEP_MS);
    else {
      clearInterval(this.steps);
      this.steps = undefined;
    }
  }
}
