import { useSeenServers } from '@/accounts/gatekeeper';
import { useSessionStore } from '@/accounts/session';
import { shortId } from '@/basics/diag';
import { useOnlineStore } from '@/net/reachability';
import { onAppState } from '@/platform/appState';
import { onHeadphonesOut } from '@/platform/notInFront';
import { keepGoing } from '@/playback/keepGoing';
import { installPlayer } from '@/playback/players';
import type { ProgressEvent } from '@/playback/reports';
import { refreshAfterPlayback } from '@/playback/staleLists';
import { stopHeard } from '@/playback/stopHeard';
import {
  initialPlayerState,
  leavePlayer,
  playerState,
  setPlayerState,
  usePlayerStore,
} from '@/playback/store';
import { elementGain, followAppVolume } from '@/playback/volume';
import { usePlaybackSettings } from '@/settings/playback';
import type { AudioControls, SharedQueue } from './controls';
import { log } from './following';
import { automix } from './mix/analyses';
import { AudioPicking } from './picking';
import {
  type AudioQueue,
  clearUpcoming,
  currentEntry,
  dropAutoplay,
  jumpTo,
  moveEntry,
  removeEntry,
} from './queue';
import { forgetQueue, readLastQueue } from './savedQueue';
import { type SleepTimer, sleepOff } from './sleepTimer';
import { firstRate } from './starting';
import { audioState, initialAudioState, setAudioState } from './store';

const REFRESH_LATER_MS = 1500;

/** Plays music and audiobooks, and keeps both stores and the server up to date. */
class AudioSession extends AudioPicking implements AudioControls {
  constructor() {
    super();
    onAppState((state) => {
      if (state === 'active') return;
      this.listening.tell('Background');
      this.listening.keep();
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
      else if (session?.serverUrl !== before?.serverUrl) this.followServer();
    });
    useOnlineStore.subscribe(({ reachable }, before) => {
      if (reachable && before.reachable === false) this.followServer();
    });
    useSeenServers.subscribe(() => this.followServer());
    // The music that made way for a video is back, paused, when that is closed.
    usePlayerStore.subscribe(({ owner }, before) => {
      if (before.owner === 'video' && owner === null) this.restore();
    });
    followAppVolume((level) => {
      this.userVolume = elementGain(level);
      this.applyVolume();
    });
  }

  // The queue

  move(from: number, to: number): void {
    if (!this.isLocked()) this.changeQueue(moveEntry(audioState().queue, from, to));
  }
  remove(key: string): void {
    if (this.isLocked()) return;
    const { queue } = audioState();
    const left = removeEntry(queue, key);
    if (left !== queue) this.streams.forget(key);
    this.changeQueue(left);
  }
  clearQueue(): void {
    if (!this.isLocked()) this.changeQueue(clearUpcoming(audioState().queue));
  }

  setAutoplay(on: boolean): void {
    usePlaybackSettings.getState().update({ autoplaySimilar: on });
    if (!on) this.changeQueue(dropAutoplay(audioState().queue));
    this.radio.tryAgain();
    void this.radio.extend();
  }
  setSleep(timer: SleepTimer): void {
    this.sleep.set(timer);
  }

  // For others

  reportNow(event: ProgressEvent = 'TimeUpdate'): void {
    this.listening.tell(event);
  }
  onTrackChange(listener: (key: string) => void): () => void {
    this.trackListeners.add(listener);
    return () => this.trackListeners.delete(listener);
  }
  remaining(): number | null {
    const { loaded, duration, livePosition } = this.engine;
    return loaded && duration > 0 ? Math.max(0, duration - livePosition) : null;
  }
  refreshLists(): void {
    this.listening.tell('TimeUpdate');
    this.listening.keep();
    setTimeout(() => refreshAfterPlayback('Audio', playerState().now?.item), REFRESH_LATER_MS);
  }

  // A group's queue

  loadShared(
    { queue, longForm, addressOf, reports }: SharedQueue,
    { seconds, autoplay }: { seconds: number; autoplay: boolean },
  ): Promise<void> {
    void this.listening.leave();
    this.streams.forgetAll();
    this.streams.shared = addressOf;
    this.listening.shared = { reports };
    setAudioState({ queue, longForm, resumedAt: null });
    return this.startCurrent({ autoplay, startSeconds: seconds });
  }
  updateShared(queue: AudioQueue, longForm: boolean, autoplay = false): void {
    if (!this.listening.shared) return;
    const before = currentEntry(audioState().queue)?.key;
    setAudioState({ queue, longForm });
    if (currentEntry(queue)?.key === before) this.syncNext();
    else void this.startCurrent({ autoplay, startSeconds: 0 });
  }
  async moveShared(key: string, seconds: number, autoplay = false): Promise<void> {
    const { queue } = audioState();
    const moved = jumpTo(queue, key);
    if (moved === queue) return;
    setAudioState({ queue: moved });
    await this.startCurrent({ autoplay, startSeconds: seconds });
  }
  leaveShared(): void {
    this.streams.shared = null;
    this.listening.shared = null;
  }

  // The end, and the next beginning

  /** The player is free at once; the promise settles when the server knows. */
  private async end(): Promise<void> {
    log('stop');
    this.picks.cancel();
    const stop = this.starts.begin();
    this.starting = false;
    this.trials.end();
    const { item } = playerState().now ?? {};
    const told = this.listening.leave();
    this.transition.begin();
    this.engine.unload();
    this.sleep.set(sleepOff);
    const { repeat } = audioState().queue;
    setAudioState({ ...initialAudioState, queue: { ...initialAudioState.queue, repeat } });
    leavePlayer('audio');
    this.applyVolume();
    await told;
    refreshAfterPlayback('Audio', item);
    if (this.starts.current(stop)) this.listening.end();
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
    void this.bringBack();
  }
  private async bringBack(): Promise<void> {
    const { session } = useSessionStore.getState();
    if (!session || playerState().owner) return;
    log('restore');
    const start = this.starts.begin();
    const last = await readLastQueue(session);
    const entry = last && currentEntry(last.queue);
    if (!entry || playerState().owner || !this.starts.current(start)) return;
    const { queue, longForm, position } = last;
    setAudioState({ ...initialAudioState, queue, longForm });
    setPlayerState({ ...initialPlayerState, rate: firstRate(longForm) });
    this.publish(entry, position, 'ready');
    log('restored', { item: shortId(entry.item.Id), position, length: queue.entries.length });
  }
}

let session: AudioSession | null = null;
export function audioSession(): AudioSession {
  session ??= new AudioSession();
  return session;
}
installPlayer('audio', audioSession);
