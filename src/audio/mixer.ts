import type { LockScreenButtons } from '@/platform/music';
import { Deck, type DeckEvent, type DeckTrack, type LockScreenInfo } from './deck';
import { overlapGains } from './fade';
import { type MixerClock, type MixTiming, TimedMix } from './timedMix';

const clock: MixerClock = {
  now: () => Date.now(),
  every(ms, step) {
    const timer = setInterval(step, ms);
    return () => clearInterval(timer);
  },
  after(ms, act) {
    const timer = setTimeout(act, ms);
    return () => clearTimeout(timer);
  },
};

const OVERLAP_STEP_MS = 50;
const SHORTEST_OVERLAP_S = 0.5;
/** A cue this near to the wanted start stays. */
const SAME_START_S = 0.01;

/** What the deck does that isn't the one in front. */
type OtherDeck =
  | { state: 'idle' }
  /** Holds the next song, loaded and silent. */
  | { state: 'cued'; track: DeckTrack; start: number }
  /** Plays the end of the last song. `following`: what to cue when that is over. */
  | { state: 'tail'; startedAt: number; ms: number; following: DeckTrack | null };
const IDLE: OtherDeck = { state: 'idle' };

/** The music player: two decks that take turns, of which the front one is heard and shown. */
export class AudioMixer {
  private active: Deck;
  private spare: Deck | null = null;
  private other: OtherDeck = IDLE;
  private volume = 1;
  private rate = 1;
  private stopSteps = () => {};
  private readonly mix: TimedMix;
  private readonly listeners = new Set<(event: DeckEvent) => void>();

  constructor(
    private readonly makeDeck: () => Deck,
    private readonly time: MixerClock = clock,
  ) {
    this.active = this.newDeck();
    this.mix = new TimedMix(time, {
      decks: () =>
        this.spare && this.other.state === 'cued'
          ? { active: this.active, spare: this.spare, at: this.other.start }
          : null,
      overlap: (seconds) => void this.startOverlap(seconds),
      setRate: (rate = this.rate) => this.active.setRate(rate),
    });
  }

  private newDeck(): Deck {
    const deck = this.makeDeck();
    deck.subscribe((event) => this.onDeck(deck, event));
    if (this.rate !== 1) deck.setRate(this.rate);
    return deck;
  }

  subscribe(listener: (event: DeckEvent) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }
  private tell(event: DeckEvent): void {
    for (const listener of this.listeners) listener(event);
  }

  private onDeck(deck: Deck, event: DeckEvent): void {
    // Timers may stand still while another app is in front. What the players tell arrives.
    if (event.type === 'status') this.step();
    if (deck !== this.active) {
      if (event.type === 'ended') this.endOverlap();
      else if (event.type === 'failed' && this.other.state === 'cued') this.setNext(this.other.track);
    } else if (event.type === 'ended' && this.other.state === 'cued') this.playCued();
    else this.tell(event);
  }

  // What plays

  get loaded(): boolean {
    return this.active.loaded;
  }
  get position(): number {
    return this.active.position;
  }
  get livePosition(): number {
    return this.active.livePosition;
  }
  get precisePosition(): number {
    return this.active.precisePosition;
  }
  get duration(): number {
    return this.active.duration;
  }
  get currentKey(): string | null {
    return this.active.currentKey;
  }
  get cuedKey(): string | null {
    return this.other.state === 'cued' ? this.other.track.key : null;
  }
  /** On a slow line the next song may not be here in time: this one then plays to its end. */
  get cuedReady(): boolean {
    return this.other.state === 'cued' && !!this.spare?.ready;
  }
  get nextKey(): string | null {
    return this.cuedKey ?? this.active.nextKey;
  }
  /** For a mix the server may have been asked to convert the next song from a later second on. */
  get nextIsWhole(): boolean {
    return this.other.state !== 'cued' || !this.other.track.offset;
  }
  /** A mix is set to begin by itself. */
  get beatArmed(): boolean {
    return this.mix.armed;
  }

  // Songs

  load(track: DeckTrack, next: DeckTrack | null, start: number, autoplay: boolean): void {
    this.silenceOther();
    this.dropCue();
    this.active.load(track, next, start, autoplay);
  }

  /** What follows: without a gap, or with `overlap` on the other deck, from where the two can sound together. */
  setNext(track: DeckTrack | null, overlap = false, start?: number): void {
    if (!track || !overlap) {
      this.dropCue();
      if (this.other.state === 'tail') this.other.following = null;
      this.active.setNext(track);
      return;
    }
    this.active.setNext(null);
    const from = start ?? track.offset ?? 0;
    if (this.other.state === 'cued' && this.other.track.key === track.key) {
      const { track: cued, start: at } = this.other;
      if (start === undefined || (Math.abs(at - from) < SAME_START_S && cued.uri === track.uri)) return;
    }
    this.dropCue();
    if (this.other.state === 'tail') this.other.following = track;
    else this.cue(track, from);
  }

  private cue(track: DeckTrack, start: number): void {
    this.spare ??= this.newDeck();
    this.other = { state: 'cued', track, start };
    this.spare.setVolume(0);
    try {
      this.spare.load(track, null, start, false);
    } catch {
      this.other = IDLE;
      this.active.setNext(track);
    }
  }

  private dropCue(): void {
    if (this.other.state !== 'cued') return;
    this.mix.drop();
    this.other = IDLE;
    this.spare?.release();
  }

  /** The other deck comes to the front. */
  private swap(): Deck {
    const old = this.active;
    if (this.spare) [this.active, this.spare] = [this.spare, old];
    old.dropLockScreen();
    return old;
  }

  /** `whole`: also what a mix would have left out of it. */
  private playCued(whole = false): void {
    if (this.other.state !== 'cued') return;
    const { start, track } = this.other;
    const { key, offset = 0 } = track;
    const previousKey = this.active.currentKey;
    this.mix.drop();
    const old = this.swap();
    this.other = IDLE;
    this.active.setVolume(this.volume);
    if (whole && start > offset) this.active.seekTo(offset);
    this.active.play();
    old.release();
    this.tell({ type: 'track', key, previousKey, at: this.time.now() });
  }

  /** Lets the cued song come in over the end of this one. False when none is cued. */
  startOverlap(seconds: number): boolean {
    if (this.other.state !== 'cued') return false;
    this.mix.drop();
    const { key } = this.other.track;
    const { duration, livePosition, currentKey } = this.active;
    const left = duration > 0 ? duration - livePosition : seconds;
    const length = Math.max(SHORTEST_OVERLAP_S, Math.min(seconds, left));
    this.swap();
    this.other = { state: 'tail', startedAt: this.time.now(), ms: length * 1000, following: null };
    this.step();
    this.active.play();
    this.stopSteps = this.time.every(OVERLAP_STEP_MS, () => this.step());
    this.tell({ type: 'track', key, previousKey: currentKey, at: this.time.now(), overlap: true });
    return true;
  }

  private step(): void {
    if (this.other.state !== 'tail') return;
    const progress = (this.time.now() - this.other.startedAt) / this.other.ms;
    const { into, out } = overlapGains(progress);
    this.active.setVolume(this.volume * into);
    this.spare?.setVolume(this.volume * out);
    if (progress >= 1) this.endOverlap();
    else if (this.spare) this.mix.measure(this.active, this.spare);
  }

  /** Begins the cued song at a moment of this one. False when it is too late, or nothing is cued. */
  armMix(timing: MixTiming): boolean {
    return this.mix.arm(timing);
  }
  disarmBeat(): void {
    this.mix.drop();
  }

  private endOverlap(): void {
    if (this.other.state !== 'tail') return;
    const { following } = this.other;
    this.stopSteps();
    this.other = IDLE;
    this.spare?.release();
    this.active.setVolume(this.volume);
    this.mix.finish();
    if (following) this.cue(following, following.offset ?? 0);
  }
  private silenceOther(): void {
    this.mix.cancel();
    this.endOverlap();
  }

  // Transport

  play(): void {
    this.active.play();
  }
  pause(): void {
    this.silenceOther();
    this.active.pause();
  }
  seekTo(seconds: number): void {
    this.silenceOther();
    this.active.seekTo(seconds);
  }
  next(): void {
    this.silenceOther();
    if (this.other.state === 'cued') this.playCued(true);
    else this.active.next();
  }
  setRate(rate: number): void {
    this.mix.cancel();
    this.rate = rate;
    this.active.setRate(rate);
    this.spare?.setRate(rate);
  }
  setVolume(volume: number): void {
    this.volume = Math.min(1, Math.max(0, volume));
    if (this.other.state === 'tail') this.step();
    else this.active.setVolume(this.volume);
  }
  setLockScreen(info: LockScreenInfo, buttons: LockScreenButtons): void {
    this.active.setLockScreen(info, buttons);
  }
  unload(): void {
    this.silenceOther();
    this.dropCue();
    this.active.unload();
  }
}

let mixer: AudioMixer | null = null;
/** The one music player of the app. */
export function musicMixer(): AudioMixer {
  mixer ??= new AudioMixer(() => new Deck());
  return mixer;
}
