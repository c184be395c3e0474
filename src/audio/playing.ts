import { errorText, offlineError } from '@/accounts/errors';
import { useSessionStore } from '@/accounts/session';
import { ticksToSeconds } from '@/api/ticks';
import { logText, shortId } from '@/basics/diag';
import { answersNow, isOffline } from '@/net/reachability';
import { isCutShort } from '@/playback/cutShort';
import { inGroupPlay } from '@/playback/groupGates';
import { causeOf } from '@/playback/judge';
import { refreshAfterPlayback } from '@/playback/staleLists';
import { playerState, setPlayerState } from '@/playback/store';
import { Trials } from '@/playback/trials';
import { toast } from '@/ui/toast';
import type { DeckEvent } from './deck';
import { log } from './following';
import { heardOut } from './heardOut';
import { keepPlace } from './lastPlace';
import { resumeSecondsOf } from './places';
import { advance, currentEntry, jumpTo, type QueueEntry, upcomingEntry } from './queue';
import { sleepDue, sleepOff } from './sleepTimer';
import { loadLyrics } from './songDetails';
import { AudioStarting } from './starting';
import { audioState, setAudioState } from './store';

const BROKEN = 'This song could not be played.';
/** The player's length of a song is taken where it differs by more from the server's. */
const SAME_LENGTH_S = 0.5;
const READ_AHEAD_S = 2;
/** A rest that brought less than this won't come by asking again. */
const WORTH_ASKING_S = 10;

const isAtSessionServer = (url: string) =>
  url.startsWith(`${useSessionStore.getState().session?.serverUrl}/`);

/** Follows what the player does: songs that end, break or give way to the next one. */
export abstract class AudioPlaying extends AudioStarting {
  protected readonly trials = new Trials();
  /** Somebody wants to hear what broke off. */
  protected isAwaited = false;
  /** Of the song whose rest was asked for last. */
  private rest: { key: string; from: number } | null = null;

  constructor() {
    super();
    this.engine.subscribe((event) => this.onEngine(event));
  }

  private onEngine(event: DeckEvent): void {
    if (playerState().owner !== 'audio' || this.starting) return;
    switch (event.type) {
      case 'status':
        this.onStatus(event);
        return;
      case 'track':
        this.onTrack(event);
        return;
      case 'ended':
        if (playerState().status !== 'error') void this.onQueueEnd();
        return;
      case 'failed':
        // Some songs are shorter than their record says.
        if (this.isOver() || (!audioState().longForm && !isOffline() && this.hasNoRest()))
          void this.onQueueEnd();
        else void this.broke(event.message);
    }
  }

  private onStatus({
    position,
    duration: heard,
    playing,
    buffering,
    loaded,
  }: DeckEvent & { type: 'status' }): void {
    const before = playerState();
    // The player has moved on, and is about to say so.
    const entry = currentEntry(audioState().queue);
    if (!entry || this.engine.currentKey !== entry.key) return;
    if (before.status === 'error') return;
    const ready = loaded ? 'ready' : before.status === 'loading' ? 'loading' : 'buffering';
    const status = buffering ? 'buffering' : ready;
    const isKnown = this.isConverted(entry) && !!entry.item.RunTimeTicks;
    const differs = !isKnown && heard > 0 && Math.abs(heard - before.duration) > SAME_LENGTH_S;
    const duration = differs ? heard : before.duration;
    setPlayerState({ status, position, buffered: position, duration, playing });
    if (playing !== before.playing) {
      this.listening.tell(playing ? 'Unpause' : 'Pause');
      if (!playing) this.listening.keep();
    }
    if (playing) this.trials.at(position);
    this.listening.follow(position);
    this.transition.follow();
  }

  /** The player moved on by itself, or was told to. */
  private onTrack({ key, overlap }: DeckEvent & { type: 'track' }): void {
    const { queue, longForm, sleep } = audioState();
    const upcoming = upcomingEntry(queue);
    const entry = upcoming?.key === key ? upcoming : queue.entries.find((it) => it.key === key);
    if (!entry) return;
    // What the user left has been taken leave of already.
    const ended = entry === upcoming ? this.listening.entry : null;
    if (ended && !overlap && this.asksForRest(ended)) return;
    void this.listening.leave(playerState().duration);
    if (ended && longForm) void heardOut(ended.item);
    setAudioState({ queue: jumpTo(queue, key), resumedAt: null });
    const sleeps =
      sleep.kind === 'end' &&
      sleepDue(sleep, { now: Date.now(), itemKey: key, position: 0, trackEnded: ended !== null });
    if (sleeps) {
      log('sleep-pause', { kind: 'end' });
      this.engine.pause();
      this.engine.seekTo(0);
      this.sleep.set(sleepOff);
    }
    // A mix may leave out its first seconds.
    this.publish(entry, this.engine.position, 'ready');
    this.transition.change(ended?.key ?? null);
    const left = longForm ? resumeSecondsOf(entry.item) : 0;
    if (left > 0) {
      this.engine.seekTo(left);
      setPlayerState({ position: left });
      setAudioState({ resumedAt: Date.now() });
    }
    this.started(entry);
    this.syncNext();
    // Whoever has left the house since loads the next song by mobile data.
    void this.streams.learnNetwork().then((isOther) => isOther && this.loadNextAnew());
  }

  /** Of a conversion the player knows only what has come of it. */
  private isConverted({ key }: QueueEntry): boolean {
    const stream = this.streams.of(key);
    return stream?.source === 'stream' && stream.playMethod === 'Transcode';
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
  private asksForRest(entry: QueueEntry): boolean {
    const { position } = playerState();
    const length = ticksToSeconds(entry.item.RunTimeTicks);
    if (!this.isConverted(entry) || !isCutShort(position, length)) return false;
    const isTried = this.hasNoRest();
    log('cut-short', { item: shortId(entry.item.Id), position, isTried });
    if (isTried) {
      // Of a song no more is lost than its end. A book must keep its place.
      if (audioState().longForm) void this.broke(new Error(BROKEN), position);
      return audioState().longForm;
    }
    this.rest = { key: entry.key, from: position };
    void this.listening.leave(position);
    void this.startCurrent({ autoplay: true, startSeconds: position });
    // The next song may sound already.
    this.engine.pause();
    return true;
  }

  private async onQueueEnd(): Promise<void> {
    const { queue, longForm, sleep } = audioState();
    const entry = currentEntry(queue);
    const sleepEnd = sleep.kind === 'end';
    log('queue-end', {
      item: shortId(entry?.item.Id),
      index: queue.index,
      length: queue.entries.length,
      sleepEnd,
    });
    if (entry && this.asksForRest(entry)) return;
    void this.listening.leave(playerState().duration);
    if (entry && longForm) void heardOut(entry.item);
    if (!sleepEnd) {
      if (this.goOn()) return;
      // Also keeps the app running behind others while the server looks for more.
      setPlayerState({ status: 'loading' });
      const end = this.starts.begin();
      const more = await this.radio.extend();
      if (!this.starts.current(end)) return;
      log('queue-end-radio', { more });
      if (this.goOn()) return;
    }
    log('queue-end-stop', { advanced: !sleepEnd && advance(queue) !== null });
    this.engine.unload();
    if (sleepEnd) this.sleep.set(sleepOff);
    setPlayerState({ status: 'ended', playing: false, position: 0 });
    // The next start of the app begins the song, too.
    if (entry && !this.listening.shared) keepPlace(entry.key, 0);
    refreshAfterPlayback('Audio', entry?.item);
  }

  /** To a song that the player doesn't go on to by itself. */
  private goOn(autoplay = true, byHand = false): boolean {
    const next = advance(audioState().queue, byHand);
    const follows = next && currentEntry(next);
    if (!follows || !this.streams.trackFor(follows)) return false;
    setAudioState({ queue: next });
    void this.startCurrent({ autoplay, startSeconds: 0 });
    return true;
  }

  /**
   * Nobody knows yet whether the song, its server or the line is to blame: that is asked first, and until then the song
   * counts as on its way.
   */
  protected async broke(failure: unknown, position = this.position()): Promise<void> {
    log('broken', { message: logText(failure) });
    const { queue, longForm } = audioState();
    const entry = currentEntry(queue);
    if (!entry) return;
    const start = this.starts.begin();
    this.starting = true;
    this.trials.broke(entry.key);
    this.isAwaited = playerState().playing;
    void this.listening.leave(position);
    // Not emptied: the lock screen goes with the songs, and without it Android lets nothing play behind other apps.
    this.engine.pause();
    setPlayerState({ status: 'loading', position });
    const isHere = this.streams.of(entry.key)?.source === 'download';
    if (!isHere && isOffline()) this.say(offlineError());
    const answers = isHere || (await answersNow());
    if (!this.starts.current(start)) return;
    const cause = failure instanceof Error ? causeOf(failure) : 'title';
    const verdict = this.trials.decide({ cause, answers, mayPass: !longForm && !inGroupPlay() });
    log('verdict', verdict);
    const { playing } = playerState();
    if (verdict.does === 'next' && this.goOn(playing, true))
      toast(`“${entry.item.Name}” could not be played.`);
    else if (verdict.does !== 'again') this.say(answers ? failure : offlineError());
    else {
      if (!this.trials.isSoon(verdict)) this.say(failure);
      setTimeout(() => this.starts.current(start) && this.askAgain(), verdict.afterMs);
    }
  }

  private askAgain(): void {
    const { status, playing, position } = playerState();
    const hasWord = status === 'error';
    if (!hasWord || this.isAwaited)
      void this.startCurrent({ autoplay: hasWord || playing, startSeconds: position });
  }

  /** The queue stays, and playing again tries again. */
  private say(failure: unknown): void {
    this.starting = false;
    const error = failure instanceof Error ? errorText(failure) : BROKEN;
    setPlayerState({ status: 'error', error, playing: false });
  }

  /** The server answers again, or at another address. What plays goes on, and the next song comes from there. */
  protected followServer(): void {
    const { owner, status, position, playing } = playerState();
    if (owner !== 'audio') return;
    const entry = currentEntry(audioState().queue);
    const stream = entry && this.streams.of(entry.key);
    if (entry) void loadLyrics(entry.item);
    const isLost = status === 'buffering' && stream?.source === 'stream' && !isAtSessionServer(stream.url);
    const isBroken = status === 'error' && this.isAwaited && this.trials.isFresh;
    if (isLost || isBroken) void this.startCurrent({ autoplay: playing || isBroken, startSeconds: position });
    else this.loadNextAnew();
  }

  private loadNextAnew(): void {
    if (!this.engine.loaded) return;
    this.engine.setNext(null);
    this.syncNext();
  }
}
