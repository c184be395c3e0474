import { playerState, setPlayerState } from '@/playback/store';
import type { DirectControls } from './controls';
import type { Following } from './following';
import {
  back,
  currentEntry,
  dropAutoplay,
  jumpTo,
  type QueueEntry,
  type RepeatMode,
  setRepeat,
  setShuffle,
} from './queue';
import type { RadioTopUp } from './radioTopUp';
import { log, type Standing } from './standing';
import type { Starter } from './starter';
import { audioState, setAudioState } from './store';

/** After more than this, "previous" goes to the beginning of the song. */
export const RESTART_AFTER_S = 3;

/** What the controls do here, once no group has taken them over. */
export class Transport implements DirectControls {
  constructor(
    private readonly at: Standing,
    private readonly following: Following,
    private readonly starter: Starter,
    private readonly radio: RadioTopUp,
  ) {}

  get position(): number {
    return this.at.livePosition;
  }
  get track(): string | null {
    return this.at.engine.currentKey;
  }

  // Groups take these out one by one: each is a value that knows its own.

  readonly play = (): void => {
    const { at, starter } = this;
    const { engine } = at;
    const { status, position } = playerState();
    const isReady = engine.loaded && status !== 'error' && !at.streams.isAstray(engine.currentKey);
    log('resume', { branch: isReady ? 'engine-play' : 'not-loaded', status });
    setPlayerState({ isAwaited: true, ...(at.isStarting && { playing: true }) });
    if (at.isStarting) return;
    starter.trials.begin();
    if (isReady) engine.play();
    else void starter.start({ autoplay: true, startSeconds: position });
  };

  readonly pause = (): void => {
    log('pause');
    this.starter.isMissed = false;
    setPlayerState({ isAwaited: false, ...(this.at.isStarting && { playing: false }) });
    this.at.engine.pause();
    this.at.listening.keep();
  };

  readonly seek = (seconds: number): void => {
    const { at } = this;
    const { engine, streams } = at;
    const position = Math.max(0, seconds);
    setPlayerState({ position });
    // What isn't loaded yet will begin there.
    if (!at.isLoaded) return;
    if (streams.isAstray(engine.currentKey)) {
      void this.starter.start({ autoplay: playerState().playing, startSeconds: position });
      return;
    }
    setAudioState({ resumedAt: null });
    const entry = currentEntry(audioState().queue);
    if (entry && streams.isConverted(entry.key)) this.restream(entry, position);
    else engine.seekTo(position);
    at.listening.tell('Seek');
  };

  /** Nothing can be sought in a stream that is being converted: another one begins at the place. */
  private restream(entry: QueueEntry, position: number): void {
    const { engine, streams, starts } = this.at;
    const track = streams.trackFor(entry, position, streams.of(entry.key)?.playSessionId);
    if (!track) return;
    starts.begin();
    const next = this.following.nextTrack();
    this.following.transition.begin();
    engine.load(track, next, position, playerState().playing);
  }

  readonly rate = (rate: number, shown = rate): void => {
    this.at.engine.setRate(rate);
    setPlayerState({ rate: shown });
  };

  readonly next = (autoplay = true): void => this.starter.next(autoplay);

  readonly previous = (autoplay = true): void => {
    const queue = this.at.position > RESTART_AFTER_S ? null : back(audioState().queue);
    if (queue) void this.starter.startAt(queue, autoplay);
    else this.seek(0);
  };

  readonly jump = (key: string, autoplay = true): void => {
    const { queue } = audioState();
    const moved = jumpTo(queue, key);
    if (moved !== queue && moved.index !== queue.index) void this.starter.startAt(moved, autoplay);
  };

  readonly shuffle = (on: boolean): void => this.following.changeQueue(setShuffle(audioState().queue, on));

  readonly repeat = (mode: RepeatMode): void => {
    const { queue } = audioState();
    // What radio added would come round as well.
    this.following.changeQueue(setRepeat(mode === 'all' ? dropAutoplay(queue) : queue, mode));
    this.radio.tryAgain();
  };
}
