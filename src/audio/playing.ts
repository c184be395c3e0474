import { useSessionStore } from '@/accounts/session';
import { ticksToSeconds } from '@/api/ticks';
import { shortId } from '@/basics/diag';
import { isOffline } from '@/net/reachability';
import { isCutShort } from '@/playback/cutShort';
import { playerState, setPlayerState } from '@/playback/store';
import type { DeckEvent } from './deck';
import type { Following } from './following';
import { heardOut } from './heardOut';
import type { Loader } from './loader';
import { resumeSecondsOf } from './places';
import { currentEntry, jumpTo, type QueueEntry, upcomingEntry } from './queue';
import { sleepDue, sleepOff } from './sleepTimer';
import type { SleepWatch } from './sleepWatch';
import { loadLyrics } from './songDetails';
import { log, type Standing } from './standing';
import { BROKEN, type Starter } from './starter';
import { audioState, setAudioState } from './store';

/** The player's length of a song is taken where it differs by more from the server's. */
const SAME_LENGTH_S = 0.5;
const READ_AHEAD_S = 2;
/** A rest that brought less than this won't come by asking again. */
const WORTH_ASKING_S = 10;

const isAtSessionServer = (url: string) =>
  url.startsWith(`${useSessionStore.getState().session?.serverUrl}/`);

/** Hears what the player does: songs that go on, give way to the next one, end or break off. */
export class Playing {
  /** Of the song whose rest was asked for last. */
  private rest: { key: string; from: number } | null = null;

  constructor(
    private readonly at: Standing,
    private readonly following: Following,
    private readonly loader: Loader,
    private readonly starter: Starter,
    private readonly sleep: SleepWatch,
  ) {
    at.engine.subscribe((event) => this.hear(event));
  }

  private hear(event: DeckEvent): void {
    if (playerState().owner !== 'audio' || this.at.isStarting) return;
    switch (event.type) {
      case 'status':
        this.onStatus(event);
        return;
      case 'track':
        this.onTrack(event);
        return;
      case 'ended':
        if (playerState().status !== 'error') this.onEnd();
        return;
      case 'failed':
        // Some songs are shorter than their record says.
        if (this.isOver() || (!audioState().longForm && !isOffline() && this.hasNoRest())) this.onEnd();
        else void this.starter.broke(event.message);
    }
  }

  private onStatus(event: DeckEvent & { type: 'status' }): void {
    const { position, duration: heard, playing, buffering, loaded } = event;
    const { engine, streams, listening } = this.at;
    const before = playerState();
    // The player has moved on, and is about to say so.
    const entry = currentEntry(audioState().queue);
    if (!entry || engine.currentKey !== entry.key) return;
    if (before.status === 'error') return;
    const ready = loaded ? 'ready' : before.status === 'loading' ? 'loading' : 'buffering';
    const status = buffering ? 'buffering' : ready;
    // Of a conversion the player knows only what has come of it.
    const isKnown = streams.isConverted(entry.key) && !!entry.item.RunTimeTicks;
    const differs = !isKnown && heard > 0 && Math.abs(heard - before.duration) > SAME_LENGTH_S;
    const duration = differs ? heard : before.duration;
    setPlayerState({ status, position, buffered: position, duration, playing });
    if (playing !== before.playing) {
      listening.tell(playing ? 'Unpause' : 'Pause');
      if (!playing) listening.keep();
    }
    if (playing) this.starter.trials.at(position);
    listening.follow(position);
    this.following.transition.follow();
  }

  /** The player moved on by itself, or was told to. */
  private onTrack({ key, overlap }: DeckEvent & { type: 'track' }): void {
    const { at, following, loader } = this;
    const { engine, listening } = at;
    const { queue, longForm, sleep } = audioState();
    const upcoming = upcomingEntry(queue);
    const entry = upcoming?.key === key ? upcoming : queue.entries.find((it) => it.key === key);
    if (!entry) return;
    // What the user left has been taken leave of already.
    const ended = entry === upcoming ? listening.entry : null;
    if (ended && !overlap && this.asksForRest(ended)) return;
    void listening.leave(playerState().duration);
    if (ended && longForm) void heardOut(ended.item);
    setAudioState({ queue: jumpTo(queue, key), resumedAt: null });
    const sleeps =
      sleep.kind === 'end' &&
      sleepDue(sleep, { now: Date.now(), itemKey: key, position: 0, trackEnded: ended !== null });
    if (sleeps) {
      log('sleep-pause', { kind: 'end' });
      engine.pause();
      engine.seekTo(0);
      this.sleep.set(sleepOff);
    }
    // A mix may leave out its first seconds.
    at.publish(entry, engine.position, 'ready');
    following.transition.change(ended?.key ?? null);
    const left = longForm ? resumeSecondsOf(entry.item) : 0;
    if (left > 0) {
      engine.seekTo(left);
      setPlayerState({ position: left });
      setAudioState({ resumedAt: Date.now() });
    }
    loader.begun(entry);
    following.loadNext();
    // Whoever has left the house since loads the next song by mobile data.
    void at.streams.learnNetwork().then((isOther) => isOther && following.loadNextAnew());
  }

  private onEnd(): void {
    const { queue, sleep } = audioState();
    const entry = currentEntry(queue);
    log('queue-end', {
      item: shortId(entry?.item.Id),
      index: queue.index,
      length: queue.entries.length,
      sleepEnd: sleep.kind === 'end',
    });
    if (!entry || !this.asksForRest(entry)) void this.starter.ended();
  }

  /** A player that can't load the next song stops when it has read this one to its end. */
  private isOver(): boolean {
    const { position, duration } = playerState();
    return duration > 0 && duration - position < READ_AHEAD_S;
  }

  /** It was asked for, and nothing came. */
  private hasNoRest(): boolean {
    const isSame = this.rest?.key === currentEntry(audioState().queue)?.key;
    return isSame && Math.abs(playerState().position - (this.rest?.from ?? 0)) < WORTH_ASKING_S;
  }

  /** False when the song has truly ended, or the server has no more of it. */
  private asksForRest({ key, item }: QueueEntry): boolean {
    const { at, starter } = this;
    const { position } = playerState();
    if (!at.streams.isConverted(key) || !isCutShort(position, ticksToSeconds(item.RunTimeTicks)))
      return false;
    const isTried = this.hasNoRest();
    log('cut-short', { item: shortId(item.Id), position, isTried });
    if (isTried) {
      // Of a song no more is lost than its end. A book must keep its place.
      if (audioState().longForm) void starter.broke(new Error(BROKEN), position);
      return audioState().longForm;
    }
    this.rest = { key, from: position };
    void at.listening.leave(position);
    void starter.start({ autoplay: true, startSeconds: position });
    // The next song may sound already.
    at.engine.pause();
    return true;
  }

  /** The server answers again, or at another address. What plays goes on, and the next song comes from there. */
  followServer(): void {
    const { at, following, starter } = this;
    const { owner, status, position, playing, isAwaited } = playerState();
    if (owner !== 'audio') return;
    const entry = currentEntry(audioState().queue);
    const stream = entry && at.streams.of(entry.key);
    if (entry) void loadLyrics(entry.item);
    const isWaiting = at.isLoaded && (status === 'loading' || status === 'buffering');
    const isLost = isWaiting && stream?.source === 'stream' && !isAtSessionServer(stream.url);
    const isBroken = status === 'error' && isAwaited && starter.trials.isFresh;
    if (isLost || isBroken) void starter.start({ autoplay: playing || isBroken, startSeconds: position });
    else following.loadNextAnew();
  }
}
