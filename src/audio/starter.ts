import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { errorText, offlineError } from '@/accounts/errors';
import { logText } from '@/basics/diag';
import { answersNow, isOffline } from '@/net/reachability';
import { inGroupPlay } from '@/playback/groupGates';
import { causeOf } from '@/playback/judge';
import { refreshAfterPlayback } from '@/playback/staleLists';
import { playerState, setPlayerState } from '@/playback/store';
import { Trials } from '@/playback/trials';
import { toast, toastWarning } from '@/ui/toast';
import { heardOut } from './heardOut';
import { keepPlace } from './lastPlace';
import type { Loader, Start } from './loader';
import { type AudioQueue, advance, currentEntry } from './queue';
import type { RadioTopUp } from './radioTopUp';
import { sleepOff } from './sleepTimer';
import type { SleepWatch } from './sleepWatch';
import { log, type Standing } from './standing';
import { audioState, setAudioState } from './store';

export const BROKEN = 'This song could not be played.';

/**
 * Starts each song: the one that is wanted, the next one by hand, at the end or past a broken one, and a broken one anew.
 * Only what is loaded ahead begins by itself.
 */
export class Starter {
  readonly trials = new Trials();
  /** What broke off was heard, and nobody has wanted silence since: a pick in vain changes nothing about that. */
  isMissed = false;
  /** Set while the list that was picked is missing. */
  private pickAgain: (() => void) | null = null;

  constructor(
    private readonly at: Standing,
    private readonly loader: Loader,
    private readonly radio: RadioTopUp,
    private readonly sleep: SleepWatch,
  ) {}

  /** The entry that the queue stands at. */
  async start(wish: Start): Promise<void> {
    const { starts } = this.at;
    const entry = currentEntry(audioState().queue);
    if (!entry) {
      // The list that was picked is still on its way, or didn't come.
      if (playerState().status === 'error') this.pickAgain?.();
      return;
    }
    this.pickAgain = null;
    const start = starts.begin();
    try {
      await this.loader.load(entry, start, wish);
    } catch (failure) {
      const stale = !starts.current(start);
      log('play-failed', { id: start, stale, error: logText(failure) });
      if (!stale) void this.broke(failure);
    }
  }

  /** Somebody wants another entry of the queue. */
  startAt(queue: AudioQueue, autoplay: boolean, startSeconds = 0): Promise<void> {
    this.at.picks.cancel();
    setAudioState({ queue });
    return this.start({ autoplay, startSeconds });
  }

  // The next song

  /** By hand: at once where it is loaded ahead. */
  next(autoplay: boolean): void {
    const { engine, streams, listening, starts, picks, isStarting } = this.at;
    const { queue } = audioState();
    const moved = advance(queue, true);
    if (!moved) return;
    const next = currentEntry(moved);
    const isPrepared = next?.key === engine.nextKey && engine.nextIsWhole && !streams.isAstray(next.key);
    if (!autoplay || isStarting || queue.repeat === 'one' || !isPrepared) {
      void this.startAt(moved, autoplay);
      return;
    }
    picks.cancel();
    // A song that broke off was to be asked for again.
    starts.begin();
    void listening.leave();
    engine.next();
    engine.play();
  }

  /** To a song that the player doesn't go on to by itself. */
  private goOn(autoplay = true, byHand = false): boolean {
    const next = advance(audioState().queue, byHand);
    const follows = next && currentEntry(next);
    if (!follows || !this.at.streams.trackFor(follows)) return false;
    setAudioState({ queue: next });
    void this.start({ autoplay, startSeconds: 0 });
    return true;
  }

  /** Nothing was loaded behind the song that is over. */
  async ended(): Promise<void> {
    const { engine, starts, listening } = this.at;
    const { queue, longForm, sleep } = audioState();
    const entry = currentEntry(queue);
    const sleepEnd = sleep.kind === 'end';
    void listening.leave(playerState().duration);
    if (entry && longForm) void heardOut(entry.item);
    if (!sleepEnd) {
      if (this.goOn()) return;
      // Also keeps the app running behind others while the server looks for more.
      setPlayerState({ status: 'loading' });
      const end = starts.begin();
      const more = await this.radio.extend();
      if (!starts.current(end)) return;
      log('queue-end-radio', { more });
      if (this.goOn()) return;
    }
    log('queue-end-stop', { advanced: !sleepEnd && advance(queue) !== null });
    engine.unload();
    if (sleepEnd) this.sleep.set(sleepOff);
    setPlayerState({ status: 'ended', playing: false, position: 0 });
    // The next start of the app begins the song, too.
    if (entry && !this.at.shared) keepPlace(entry.key, 0);
    refreshAfterPlayback('Audio', entry?.item);
  }

  // What breaks

  /**
   * Nobody knows yet whether the song, its server or the line is to blame: that is asked first, and until then the song
   * counts as on its way.
   */
  async broke(failure: unknown, position = this.at.position): Promise<void> {
    log('broken', { message: logText(failure) });
    const { at, trials } = this;
    const { queue, longForm } = audioState();
    const entry = currentEntry(queue);
    if (!entry) return;
    const start = at.starts.begin();
    at.isStarting = true;
    trials.broke(entry.key);
    void at.listening.leave(position);
    // Not emptied: the lock screen goes with the songs, and without it Android lets nothing play behind other apps.
    at.engine.pause();
    const { picked, isAwaited, playing: wasPlaying } = playerState();
    this.isMissed = wasPlaying;
    // Whoever has picked something else waits for that.
    setPlayerState({ status: 'loading', position, isAwaited: picked ? isAwaited : wasPlaying });
    const isHere = at.streams.of(entry.key)?.source === 'download';
    if (!isHere && isOffline()) this.say(offlineError());
    const answers = isHere || (await answersNow());
    if (!at.starts.current(start)) return;
    const cause = failure instanceof Error ? causeOf(failure) : 'title';
    const verdict = trials.decide({ cause, answers, mayPass: !longForm && !inGroupPlay() });
    log('verdict', verdict);
    const { playing } = playerState();
    if (verdict.does === 'next' && this.goOn(playing, true))
      toast(`“${entry.item.Name}” could not be played.`);
    else if (verdict.does !== 'again') this.say(answers ? failure : offlineError());
    else {
      if (!trials.isSoon(verdict)) this.say(failure);
      setTimeout(() => at.starts.current(start) && this.askAgain(), verdict.afterMs);
    }
  }

  /** Behind the word that it failed, only what somebody waits for is asked for again. */
  private get goesOn(): boolean {
    const { isAwaited, status } = playerState();
    return isAwaited || status !== 'error';
  }

  private askAgain(): void {
    const { status, playing, position } = playerState();
    if (this.goesOn) void this.start({ autoplay: status === 'error' || playing, startSeconds: position });
  }

  /** The queue stays, and playing again tries again. */
  private say(failure: unknown): void {
    this.at.isStarting = false;
    const error = failure instanceof Error ? errorText(failure) : BROKEN;
    setPlayerState({ status: 'error', error, playing: false });
  }

  /** The list that was picked didn't come, and nothing else plays. Here, too, the server is asked first. */
  async missed({ Id }: BaseItemDto, failure: unknown, pickAgain: () => void): Promise<void> {
    const { trials } = this;
    const { picks } = this.at;
    const pick = picks.begin();
    this.pickAgain = pickAgain;
    trials.broke(Id);
    const answers = await answersNow();
    if (!picks.current(pick)) return;
    const verdict = trials.decide({ cause: causeOf(failure), answers, mayPass: false });
    log('verdict', verdict);
    if (!trials.isSoon(verdict)) {
      const error = errorText(answers ? failure : offlineError());
      setPlayerState({ status: 'error', error });
      toastWarning(error);
    }
    if (verdict.does === 'again')
      setTimeout(() => picks.current(pick) && this.goesOn && pickAgain(), verdict.afterMs);
  }
}
