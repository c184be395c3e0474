import { lockScreen } from '@/platform/music';
import { chapterAt } from '@/playback/chapters';
import { type ControlAction, controlGate, togglePauses } from '@/playback/groupGates';
import { playerState, setPlayerState } from '@/playback/store';
import { keepText } from '@/settings/keep';
import type { DirectControls } from './controls';
import { log } from './following';
import { AudioPlaying } from './playing';
import {
  advance,
  back,
  currentEntry,
  dropAutoplay,
  jumpTo,
  nextRepeat,
  type QueueEntry,
  type RepeatMode,
  setRepeat,
  setShuffle,
  upcomingEntry,
} from './queue';
import { LONG_FORM_RATE } from './starting';
import { audioState, setAudioState } from './store';

/** After more than this, "previous" goes to the beginning of the song. */
const RESTART_AFTER_S = 3;
/** A seek never lands on the very end, where the song would be over. */
const END_GAP_S = 0.5;

/** The controls. Where people listen together, each is offered to the group first. */
export abstract class AudioTransport extends AudioPlaying {
  readonly direct: DirectControls;

  constructor() {
    super();
    const position = () => this.livePosition();
    const track = () => this.engine.currentKey;
    this.direct = {
      play: () => this.playOn(),
      pause: () => this.silence(),
      seek: (seconds) => this.moveTo(Math.max(0, seconds)),
      rate: (rate, shown = rate) => {
        this.engine.setRate(rate);
        setPlayerState({ rate: shown });
      },
      next: (autoplay = true) => this.goNext(autoplay),
      previous: (autoplay = true) => this.goBack(autoplay),
      jump: (key, autoplay = true) => this.goTo(key, autoplay),
      shuffle: (on) => this.changeQueue(setShuffle(audioState().queue, on)),
      repeat: (mode) => {
        const { queue } = audioState();
        // What radio added would come round as well.
        this.changeQueue(setRepeat(mode === 'all' ? dropAutoplay(queue) : queue, mode));
        this.radio.tryAgain();
      },
      get position() {
        return position();
      },
      get track() {
        return track();
      },
    };
    lockScreen.onButton((press) => {
      if (press.name === 'seek') this.seekTo(press.seconds);
      else if (press.name === 'play') this.resume();
      else this[press.name]();
    });
  }

  private offer(action: ControlAction, step: () => void): void {
    if (controlGate.intercept(action)) log('gate', { action: action.action });
    else step();
  }

  togglePlay(): void {
    const { playing, status } = playerState();
    const pause = togglePauses(playing);
    log('toggle', { playing, status, pause });
    if (pause) this.pause();
    else this.resume();
  }
  resume(): void {
    this.offer({ action: 'play' }, this.direct.play);
  }
  pause(): void {
    this.offer({ action: 'pause' }, this.direct.pause);
  }
  next(): void {
    this.offer({ action: 'next' }, this.direct.next);
  }
  previous(): void {
    this.offer({ action: 'previous' }, this.direct.previous);
  }
  jump(key: string): void {
    this.offer({ action: 'jump', key }, () => this.direct.jump(key));
  }
  seekTo(seconds: number): void {
    const { duration } = playerState();
    const last = duration > 0 ? Math.max(0, duration - END_GAP_S) : Number.POSITIVE_INFINITY;
    const position = Math.min(Math.max(0, seconds), last);
    this.offer({ action: 'seek', position }, () => this.direct.seek(position));
  }
  skip(seconds: number): void {
    this.seekTo(controlGate.placeFor(this.position()) + seconds);
  }
  toggleShuffle(): void {
    const on = !audioState().queue.shuffle;
    this.offer({ action: 'shuffle', on }, () => this.direct.shuffle(on));
  }
  cycleRepeat(): void {
    const mode: RepeatMode = nextRepeat(audioState().queue.repeat);
    this.offer({ action: 'repeat', mode }, () => this.direct.repeat(mode));
  }
  setRate(rate: number): void {
    this.offer({ action: 'rate', rate }, () => {
      this.direct.rate(rate);
      if (audioState().longForm) keepText(LONG_FORM_RATE, String(rate));
      this.listening.tell('TimeUpdate');
    });
  }

  chapterStep(direction: -1 | 1): void {
    const chapters = playerState().now?.chapters ?? [];
    const position = this.position();
    const current = chapterAt(chapters, position) ?? chapters[0];
    const place = current ? chapters.indexOf(current) : -1;
    const restarts = direction < 0 && !!current && position - current.start > RESTART_AFTER_S;
    const target = restarts ? current : chapters[place + direction];
    if (current && target) this.seekTo(target.start);
    // One press must not lose the place in a long book.
    else if (audioState().longForm && audioState().queue.entries.length === 1) return;
    else if (direction < 0) this.previous();
    else this.next();
  }

  setMuted(muted: boolean): void {
    if (muted === playerState().muted) return;
    setPlayerState({ muted });
    this.applyVolume();
    this.listening.tell('VolumeChange');
  }
  setGroupMuted(muted: boolean): void {
    this.groupMuted = muted;
    this.applyVolume();
  }

  // The steps themselves

  private playOn(): void {
    const { status, position } = playerState();
    const isReady =
      this.engine.loaded && status !== 'error' && !this.streams.isAstray(this.engine.currentKey);
    log('resume', { branch: isReady ? 'engine-play' : 'not-loaded', status });
    this.trials.begin();
    if (this.starting) setPlayerState({ playing: true });
    else if (isReady) this.engine.play();
    else void this.startCurrent({ autoplay: true, startSeconds: status === 'ended' ? 0 : position });
  }

  private silence(): void {
    log('pause');
    this.isAwaited = false;
    if (this.starting) setPlayerState({ playing: false });
    this.engine.pause();
    this.listening.keep();
  }

  private moveTo(position: number): void {
    setPlayerState({ position });
    // What isn't loaded yet will begin there.
    if (!this.engine.loaded || this.starting) return;
    if (this.streams.isAstray(this.engine.currentKey)) {
      void this.startCurrent({ autoplay: playerState().playing, startSeconds: position });
      return;
    }
    setAudioState({ resumedAt: null });
    const entry = currentEntry(audioState().queue);
    const stream = entry && this.streams.of(entry.key);
    if (entry && stream?.source === 'stream' && stream.playMethod === 'Transcode')
      this.restream(entry, position, stream.playSessionId);
    else this.engine.seekTo(position);
    this.listening.tell('Seek');
  }

  /** Nothing can be sought in a stream that is being converted: another one begins at the place. */
  private restream(entry: QueueEntry, position: number, playSessionId: string): void {
    const track = this.streams.trackFor(entry, position, playSessionId);
    if (!track) return;
    this.starts.begin();
    this.transition.begin();
    const next = upcomingEntry(audioState().queue);
    const ready = next && next.key === this.engine.nextKey ? this.streams.of(next.key) : undefined;
    this.engine.load(
      track,
      next && ready ? { key: next.key, uri: ready.url } : null,
      position,
      playerState().playing,
    );
    this.syncNext();
  }

  private goNext(autoplay: boolean): void {
    const { queue } = audioState();
    const moved = advance(queue, true);
    if (!moved) return;
    const next = currentEntry(moved);
    const isPrepared =
      next?.key === this.engine.nextKey && this.engine.nextIsWhole && !this.streams.isAstray(next.key);
    const isReady = autoplay && !this.starting && queue.repeat !== 'one' && isPrepared;
    if (!isReady) {
      setAudioState({ queue: moved });
      void this.startCurrent({ autoplay, startSeconds: 0 });
      return;
    }
    void this.listening.leave();
    this.engine.next();
    this.engine.play();
  }

  private goBack(autoplay: boolean): void {
    const queue = this.position() > RESTART_AFTER_S ? null : back(audioState().queue);
    if (!queue) {
      this.moveTo(0);
      return;
    }
    setAudioState({ queue });
    void this.startCurrent({ autoplay, startSeconds: 0 });
  }

  private goTo(key: string, autoplay: boolean): void {
    const { queue } = audioState();
    const moved = jumpTo(queue, key);
    if (moved === queue || moved.index === queue.index) return;
    setAudioState({ queue: moved });
    void this.startCurrent({ autoplay, startSeconds: 0 });
  }
}
