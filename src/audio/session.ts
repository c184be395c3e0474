import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSeenServers } from '@/accounts/gatekeeper';
import { useSessionStore } from '@/accounts/session';
import { useOnlineStore } from '@/net/reachability';
import { lockScreen } from '@/platform/music';
import { onHeadphonesOut } from '@/platform/notInFront';
import { chapterAt } from '@/playback/chapters';
import { type ControlAction, controlGate, togglePauses } from '@/playback/groupGates';
import { keepGoing } from '@/playback/keepGoing';
import { installPlayer, type PlayRequest } from '@/playback/players';
import type { ProgressEvent } from '@/playback/reports';
import { refreshAfterPlayback } from '@/playback/staleLists';
import { stopHeard } from '@/playback/stopHeard';
import { leavePlayer, playerState, usePlayerStore } from '@/playback/store';
import { keepText } from '@/settings/keep';
import { usePlaybackSettings } from '@/settings/playback';
import type { AudioControls, SharedQueue } from './controls';
import { Following } from './following';
import { LONG_FORM_RATE, Loader } from './loader';
import { automix } from './mix/analyses';
import { MusicVolume } from './musicVolume';
import { isLocked, Picking } from './picking';
import { Playing } from './playing';
import {
  type AudioQueue,
  clearUpcoming,
  currentEntry,
  dropAutoplay,
  jumpTo,
  moveEntry,
  nextRepeat,
  removeEntry,
} from './queue';
import { RadioTopUp } from './radioTopUp';
import { forgetQueue } from './savedQueue';
import { type SleepTimer, sleepOff } from './sleepTimer';
import { SleepWatch } from './sleepWatch';
import { log, Standing } from './standing';
import { Starter } from './starter';
import { audioState, initialAudioState, setAudioState } from './store';
import { RESTART_AFTER_S, Transport } from './transport';

/** A seek never lands on the very end, where the song would be over. */
const END_GAP_S = 0.5;
const REFRESH_LATER_MS = 1500;

/** Plays music and audiobooks, and keeps both stores and the server up to date. */
class AudioSession implements AudioControls {
  // A part knows only what it is handed here.
  private readonly at = new Standing();
  private readonly volume = new MusicVolume(this.at);
  private readonly following = new Following(this.at, this.volume);
  private readonly radio = new RadioTopUp(this.at, this.following);
  private readonly sleep = new SleepWatch(this.at, this.volume, () => this.pause());
  private readonly loader = new Loader(this.at, this.following, this.radio);
  private readonly starter = new Starter(this.at, this.loader, this.radio, this.sleep);
  private readonly playing = new Playing(this.at, this.following, this.loader, this.starter, this.sleep);
  private readonly picking = new Picking(this.at, this.following, this.starter, this.volume);
  readonly direct = new Transport(this.at, this.following, this.starter, this.radio);

  constructor() {
    lockScreen.onButton((press) => {
      if (press.name === 'seek') this.seekTo(press.seconds);
      else if (press.name === 'play') this.resume();
      else this[press.name]();
    });
    onHeadphonesOut(() => {
      if (playerState().owner === 'audio') this.pause();
    });
    keepGoing('audio');
    useSessionStore.subscribe(({ session }, { session: before }) => {
      const isSame = session?.serverId === before?.serverId && session?.userId === before?.userId;
      // The queue and its reports are those of the account that began it.
      if (!isSame) automix().reset();
      if (before && !isSame) void this.end();
      else if (session?.serverUrl !== before?.serverUrl) this.playing.followServer();
    });
    useOnlineStore.subscribe(({ reachable }, before) => {
      if (reachable && before.reachable === false) this.playing.followServer();
    });
    useSeenServers.subscribe(() => this.playing.followServer());
    // The music that made way for a video is back, paused, when that is closed.
    usePlayerStore.subscribe(({ owner }, before) => {
      if (before.owner === 'video' && owner === null) this.restore();
    });
  }

  // What to play

  play(request: PlayRequest): Promise<void> {
    this.sleep.pressed();
    return this.picking.play(request);
  }
  playNext(item: BaseItemDto): Promise<void> {
    return this.picking.playNext(item);
  }
  addToQueue(item: BaseItemDto): Promise<void> {
    return this.picking.addToQueue(item);
  }
  instantMix(seed: BaseItemDto): Promise<void> {
    this.sleep.pressed();
    return this.picking.instantMix(seed);
  }

  // The controls. Where people listen together, each is offered to the group first

  private offer(action: ControlAction, step: () => void): void {
    if (action.action !== 'pause') this.sleep.pressed();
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
    this.seekTo(controlGate.placeFor(this.at.position) + seconds);
  }
  toggleShuffle(): void {
    const on = !audioState().queue.shuffle;
    this.offer({ action: 'shuffle', on }, () => this.direct.shuffle(on));
  }
  cycleRepeat(): void {
    const mode = nextRepeat(audioState().queue.repeat);
    this.offer({ action: 'repeat', mode }, () => this.direct.repeat(mode));
  }
  setRate(rate: number): void {
    this.offer({ action: 'rate', rate }, () => {
      this.direct.rate(rate);
      if (audioState().longForm) keepText(LONG_FORM_RATE, String(rate));
      this.at.listening.tell('TimeUpdate');
    });
  }

  chapterStep(direction: -1 | 1): void {
    const chapters = playerState().now?.chapters ?? [];
    const { position } = this.at;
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
    this.volume.setMuted(muted);
  }
  setGroupMuted(muted: boolean): void {
    this.volume.isGroupMuted = muted;
    this.volume.apply();
  }
  setSleep(timer: SleepTimer): void {
    this.sleep.set(timer);
  }

  // The queue

  move(from: number, to: number): void {
    if (!isLocked()) this.following.changeQueue(moveEntry(audioState().queue, from, to));
  }
  remove(key: string): void {
    if (isLocked()) return;
    const { queue } = audioState();
    const left = removeEntry(queue, key);
    if (left !== queue) this.at.streams.forget(key);
    this.following.changeQueue(left);
  }
  clearQueue(): void {
    if (!isLocked()) this.following.changeQueue(clearUpcoming(audioState().queue));
  }

  setAutoplay(on: boolean): void {
    usePlaybackSettings.getState().update({ autoplaySimilar: on });
    if (!on) this.following.changeQueue(dropAutoplay(audioState().queue));
    this.radio.tryAgain();
    void this.radio.extend();
  }

  // For others

  reportNow(event: ProgressEvent = 'TimeUpdate'): void {
    this.at.listening.tell(event);
  }
  onTrackChange(listener: (key: string) => void): () => void {
    this.loader.listeners.add(listener);
    return () => this.loader.listeners.delete(listener);
  }
  remaining(): number | null {
    const { loaded, duration, livePosition } = this.at.engine;
    return loaded && duration > 0 ? Math.max(0, duration - livePosition) : null;
  }
  refreshLists(): void {
    this.at.listening.tell('TimeUpdate');
    this.at.listening.keep();
    setTimeout(() => refreshAfterPlayback('Audio', playerState().now?.item), REFRESH_LATER_MS);
  }

  // A group's queue

  loadShared(
    { queue, longForm, addressOf, reports }: SharedQueue,
    { seconds, autoplay }: { seconds: number; autoplay: boolean },
  ): Promise<void> {
    const { at } = this;
    at.picks.cancel();
    void at.listening.leave();
    at.streams.forgetAll();
    at.shared = { addressOf, reports };
    setAudioState({ queue, longForm, resumedAt: null });
    return this.starter.start({ autoplay, startSeconds: seconds });
  }
  updateShared(queue: AudioQueue, longForm: boolean, autoplay = false): void {
    if (!this.at.shared) return;
    const before = currentEntry(audioState().queue)?.key;
    setAudioState({ queue, longForm });
    if (currentEntry(queue)?.key === before) this.following.loadNext();
    else void this.starter.start({ autoplay, startSeconds: 0 });
  }
  async moveShared(key: string, seconds: number, autoplay = false): Promise<void> {
    const { queue } = audioState();
    const moved = jumpTo(queue, key);
    if (moved !== queue) await this.starter.startAt(moved, autoplay, seconds);
  }
  leaveShared(): void {
    this.at.shared = null;
  }

  // The end, and the next beginning

  /** The player is free at once; the promise settles when the server knows. */
  private async end(): Promise<void> {
    log('stop');
    const { at } = this;
    at.picks.cancel();
    const stop = at.starts.begin();
    at.isStarting = false;
    this.starter.trials.end();
    const { item } = playerState().now ?? {};
    const told = at.listening.leave();
    this.following.transition.begin();
    at.engine.unload();
    this.sleep.set(sleepOff);
    const { repeat } = audioState().queue;
    setAudioState({ ...initialAudioState, queue: { ...initialAudioState.queue, repeat } });
    leavePlayer('audio');
    this.volume.apply();
    await told;
    refreshAfterPlayback('Audio', item);
    if (at.starts.current(stop)) at.listening.end();
  }

  async stop(): Promise<void> {
    const told = this.end();
    forgetQueue();
    await told;
  }
  /** The saved queue comes back after the video, or at the next start of the app. */
  stopForVideo(): Promise<void> {
    return stopHeard(this.end());
  }

  restore(): void {
    void this.loader.bringBack();
  }
}

let session: AudioSession | null = null;
export function audioSession(): AudioSession {
  session ??= new AudioSession();
  return session;
}
installPlayer('audio', audioSession);
