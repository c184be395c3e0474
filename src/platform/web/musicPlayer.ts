import type { MusicPlayer, MusicPlayerEvents, MusicStatus } from '../music';
import { Emitter } from './emitter';
import { MusicVoice } from './musicVoice';

/** A page that is heard keeps its timers, also behind others. */
const STEP_MS = 200;
const STATUS_MS = 500;
/** Decoded sound gets its moment this long ahead. */
const AHEAD_S = 0.6;
/** The next song is read once this one is here whole and plays well, and at the latest so long before its end. */
const PLAYS_WELL_S = 5;
const READ_NEXT_S = 60;

// It takes its time to make: not from the first press.
const context = new AudioContext({ latencyHint: 'playback' });

/** A list of tracks: one is heard, and the one behind it stands ready to follow without a gap. */
export class WebMusicPlayer extends Emitter<MusicPlayerEvents> implements MusicPlayer {
  private readonly gain = context.createGain();
  private current = this.makeVoice();
  private other = this.makeVoice();
  private uris: string[] = [];
  private index = 0;
  private finished = false;
  private steps: ReturnType<typeof setInterval> | undefined;
  private toldAt = 0;
  private toldError: string | null = null;

  constructor() {
    super();
    this.gain.connect(context.destination);
  }

  private makeVoice(): MusicVoice {
    const voice: MusicVoice = new MusicVoice(context, this.gain, {
      ended: () => voice === this.current && this.moveOn(),
      changed: () => voice === this.current && this.tellStatus(),
    });
    return voice;
  }

  add(uri: string, startAt = 0): void {
    this.uris.push(uri);
    if (this.uris.length === 1) this.current.stream(uri, startAt);
  }
  removeAt(index: number): void {
    this.uris.splice(index, 1);
    if (index === this.index + 1) this.other.clear();
  }
  clear(): void {
    this.uris = [];
    this.index = 0;
    this.finished = false;
    this.current.clear();
    this.other.clear();
    this.rest();
  }

  play(): void {
    if (!this.uris.length) return;
    void context.resume();
    this.finished = false;
    this.toldError = null;
    this.current.play();
    this.steps ??= setInterval(() => this.step(), STEP_MS);
  }
  pause(): void {
    this.unschedule();
    this.current.pause();
    this.rest();
  }
  private rest(): void {
    clearInterval(this.steps);
    this.steps = undefined;
  }
  next(): void {
    if (this.index + 1 >= this.uris.length) return;
    const { active } = this.current;
    this.unschedule();
    this.swap();
    if (active) this.current.play();
    this.tellStatus();
  }
  async seekTo(seconds: number): Promise<void> {
    this.unschedule();
    this.finished = false;
    await this.current.seekTo(seconds);
    this.tellStatus();
  }
  setRate(rate: number): void {
    this.unschedule();
    this.current.setRate(rate);
    this.other.setRate(rate);
  }
  setVolume(volume: number): void {
    this.gain.gain.setTargetAtTime(volume, context.currentTime, 0.01);
  }

  status(): MusicStatus {
    const { active, buffering, loaded, time, duration } = this.current;
    const { index, finished } = this;
    return { index, time, duration, playing: active && !finished, buffering, loaded, finished };
  }

  private step(): void {
    const { current, other } = this;
    const next = this.uris[this.index + 1];
    const left = current.endsAt - context.currentTime;
    if (next && other.uri !== next) {
      const isTime = left < READ_NEXT_S || (current.time > PLAYS_WELL_S && current.complete);
      if (isTime) void other.decode(next);
    } else if (next && !other.isDue && current.active && left < AHEAD_S) other.playAt(current.endsAt);
    if (performance.now() - this.toldAt >= STATUS_MS - STEP_MS / 2) this.tellStatus();
  }
  /** Takes back a start that was set for the end of the song. */
  private unschedule(): void {
    if (this.other.isDue) this.other.pause();
  }

  private moveOn(): void {
    if (this.index + 1 < this.uris.length) {
      this.swap();
      // Decoded sound is on its way already. Whoever was told of the song may have paused it.
      if (this.steps) this.current.play();
    } else {
      this.finished = true;
      this.rest();
    }
    this.tellStatus();
  }
  private swap(): void {
    const from = this.index;
    this.index++;
    [this.current, this.other] = [this.other, this.current];
    this.other.clear();
    const uri = this.uris[this.index];
    if (uri && this.current.uri !== uri) this.current.stream(uri);
    this.tell('track', { from, to: this.index });
  }

  private tellStatus(): void {
    const { uri, error } = this.current;
    if (!uri) return;
    this.toldAt = performance.now();
    if (!error) this.tell('status', this.status());
    else if (error !== this.toldError) {
      this.toldError = error;
      this.tell('failed', { uri, message: error });
    }
  }
}
