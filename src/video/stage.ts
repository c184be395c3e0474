import { describeError, offlineError } from '@/accounts/errors';
import { freeScreensBehind, holdScreensBehind } from '@/api/behindPlayer';
import { secondsToTicks } from '@/api/ticks';
import { diag, logText, shortId } from '@/basics/diag';
import { wait } from '@/basics/wait';
import { createGate } from '@/net/gates';
import { answersNow, isOffline } from '@/net/reachability';
import { causeOf } from '@/playback/judge';
import { initialPlayerState, isLive, leavePlayer, playerState, setPlayerState } from '@/playback/store';
import { Trials } from '@/playback/trials';
import { getEngine } from './engine';
import { FailureWord } from './failureWord';
import { nowPlaying, putOn } from './putOn';
import { SideSubtitles } from './sideSubtitles';
import { videoPosition, videoReports } from './snapshot';
import { type Stream, type Trouble, Unplayable, type VideoSource, type Wish } from './source';

/** How a title comes to play. */
export type Entrance = {
  /** The length of the title that is left, when it counts as watched to its end. */
  watchedTicks?: number | null;
  autoplay?: boolean;
};

/** Where one title plays at a time: brings it on, keeps it going and takes it off, whatever kind it is. */
export class Stage {
  source: VideoSource | null = null;
  readonly subtitles = new SideSubtitles(this);
  private readonly engine = getEngine();
  /** Each load takes a number. What an older one still waits for has no effect any more. */
  private readonly loads = createGate();
  /** As it was picked, before another source took its place. */
  private picked: { source: VideoSource; autoplay: boolean } | null = null;
  /** What the stream that is on its way is to change: a newer one must not lose it. Null while none is. */
  private wish: Wish | null = null;
  /** What loads is to play. */
  private willPlay = false;
  /** The stream has played, or could. */
  private hasBegun = false;
  /** The stream has broken, and what becomes of it is being found out. */
  private isJudged = false;
  readonly trials = new Trials();
  /** What loads is a new try of a title that failed. The word that says so stays until the picture moves. */
  isBehindWord = false;
  private readonly word = new FailureWord(() => this.source);

  async start(source: VideoSource, entrance: Entrance = {}): Promise<void> {
    this.trials.begin();
    this.isBehindWord = false;
    const load = this.loads.begin();
    const { watchedTicks, autoplay = true } = entrance;
    const { picked, early, keepsRate } = source;
    diag('video', 'play', { id: load, item: shortId(picked.Id), type: picked.Type ?? null });
    holdScreensBehind();
    void this.leave(watchedTicks);
    this.source = source;
    this.picked = { source, autoplay };
    this.willPlay = autoplay;
    setPlayerState({
      ...initialPlayerState,
      owner: 'video',
      status: 'loading',
      // Its page says so, and may be left before the title starts. A small one stays small from one title to the next.
      presentation: playerState().presentation,
      picked,
      now: early ? nowPlaying(null, early) : null,
      ...(keepsRate && { rate: playerState().rate }),
    });
    await this.bring();
  }

  /** The title's first stream. */
  private async bring(): Promise<void> {
    const load = this.loads.begin();
    this.wish = null;
    try {
      const stream = await this.open(load, {});
      this.put(stream, stream.startSeconds);
      this.furnish(stream);
    } catch (failure) {
      if (this.loads.current(load)) void this.fail('play', failure);
    }
  }

  private async open(load: number, wish: Wish): Promise<Stream> {
    const still = <T>(answer: T): T => {
      if (this.loads.current(load)) return answer;
      throw new Error('Another title was picked meanwhile.');
    };
    for (;;) {
      if (!this.source) throw new Error('Nothing was picked.');
      const opened = still(await this.source.open(wish, still));
      if (!('open' in opened)) return opened;
      this.source = opened;
    }
  }

  private put(stream: Stream, startSeconds: number): void {
    this.source?.tracks.reset();
    this.hasBegun = false;
    this.isJudged = false;
    this.trials.rest();
    const autoplay = this.willPlay || this.engine.wantsPlay;
    this.willPlay = false;
    putOn(stream, startSeconds, {
      autoplay,
      status: this.isBehindWord ? {} : { status: 'loading', error: null },
    });
    freeScreensBehind();
  }

  private furnish({ facts, subtitleIndex, extras }: Stream): void {
    if (subtitleIndex !== undefined) void this.subtitles.select(subtitleIndex);
    extras?.((found) => {
      const { now } = playerState();
      if (now?.item !== facts.item) return false;
      setPlayerState({ now: { ...now, ...found } });
      return true;
    });
  }

  /** Another stream of the title is on its way: what is changed until then must come with it. */
  get isReloading(): boolean {
    return this.wish !== null;
  }

  /** Asks for another stream of the same title. The old one plays until it is there. */
  async reload(change: Wish = {}): Promise<void> {
    const { now, status } = playerState();
    const hasFailed = status === 'error';
    if (!now || !this.source || (this.source.fixed && !hasFailed)) return;
    this.wish = { ...this.wish, ...change };
    if (hasFailed) {
      this.willPlay = true;
      this.isBehindWord = false;
      setPlayerState({ status: 'loading', error: null });
    }
    await this.bringAnew();
  }

  private async bringAnew(): Promise<void> {
    const load = this.loads.begin();
    const { source } = this;
    this.wish ??= {};
    try {
      const stream = await this.open(load, this.wish);
      const { startSeconds = this.place } = this.wish;
      this.wish = null;
      this.put(stream, startSeconds);
      if (this.source !== source) this.furnish(stream);
    } catch (failure) {
      if (!this.loads.current(load)) return;
      const { startSeconds, ...wish } = this.wish ?? {};
      if (startSeconds !== undefined) this.engine.seekTo(startSeconds);
      // Of what didn't reach the server the next try asks for it.
      this.wish = ['line', 'slow'].includes(causeOf(failure)) ? wish : null;
      void this.fail('reload', failure);
    }
  }

  retry(): void {
    this.trials.begin();
    this.goOn();
  }

  private goOn(): void {
    this.isBehindWord = false;
    this.willPlay = !!playerState().now?.plan.url || !!this.picked?.autoplay;
    setPlayerState({ status: 'loading', error: null });
    void this.askAgain();
  }

  /** The player would ask for more at the old address: what is astray counts as broken, and comes anew. */
  play(): void {
    setPlayerState({ isAwaited: true });
    this.willPlay ||= this.isJudged;
    if (!this.source?.isAstray?.()) {
      this.engine.play();
      return;
    }
    this.willPlay = true;
    setPlayerState({ status: 'loading' });
    void this.reload();
  }

  /** Also a title that broke, or loads again, now waits for the viewer. */
  pause(): void {
    setPlayerState({ isAwaited: false });
    this.willPlay = false;
    this.engine.pause();
  }

  // Trouble

  begun(): void {
    // The player goes on in another stream without a word; until now the server knew neither its conversion nor its tracks.
    if (!this.hasBegun && playerState().playing) this.source?.tick?.('Unpause');
    this.hasBegun = true;
  }

  /** A stream may begin and break at once, time and again: only one that goes on takes the word away. */
  moves(): void {
    if (!this.isBehindWord) return;
    this.isBehindWord = false;
    setPlayerState({ status: 'ready', error: null });
  }

  broke(kind: Trouble['kind'], message?: string): void {
    // What is judged already, a player may tell twice.
    if (this.isJudged) return;
    // Only what plays comes to its end. That the player then stands, which it may tell first, is no pause.
    if (kind === 'ended') this.willPlay = true;
    diag('video', 'error', { kind, message: message ? logText(message) : '' });
    const answer = this.source?.recover({ kind, message, began: this.hasBegun });
    if (answer === 'again') void this.reload();
    else if (answer instanceof Unplayable) void this.fail('stream', answer);
    else if (answer) this.put(answer, this.place);
  }

  /** Where another stream of the title begins. */
  private get place(): number {
    return isLive(playerState().now) ? 0 : videoPosition();
  }

  /** Nobody knows yet whether the title, its server or the line is to blame: that is asked before anything is said. */
  private async fail(step: 'play' | 'reload' | 'stream', failure: unknown): Promise<void> {
    freeScreensBehind();
    const { kind, status = null } = describeError(failure);
    console.warn(`[player] ${step} failed`);
    diag('video', 'failed', { step, kind, status, message: logText(failure) });
    const load = this.loads.begin();
    const { trials, source } = this;
    trials.broke(source?.picked.Id);
    this.isJudged = true;
    this.willPlay ||= this.engine.wantsPlay;
    this.engine.pause();
    const isOwn = !!source?.hasMoved;
    const isFinal = source?.fixed || (failure instanceof Unplayable && failure.isFinal);
    const cause = isFinal ? 'refused' : failure instanceof Unplayable ? 'title' : causeOf(failure);
    const isClear = !this.willPlay || cause === 'refused' || cause === 'slow' || (isOwn && isOffline());
    if (isClear) this.word.say(failure);
    else if (playerState().status !== 'error') setPlayerState({ status: 'loading', playing: false });
    const answers = !isOwn || (await answersNow()) || cause === 'refused';
    if (!this.loads.current(load)) return;
    const verdict = trials.decide({ cause, answers, mayPass: false });
    diag('video', 'verdict', verdict);
    if (!trials.isSoon(verdict)) this.word.say(answers ? failure : offlineError());
    if (verdict.does !== 'again') return;
    await wait(verdict.afterMs);
    if (!this.loads.current(load)) return;
    this.isBehindWord = playerState().status === 'error';
    if (this.willPlay || !this.isBehindWord) await this.askAgain();
  }

  private askAgain(): Promise<void> {
    if (playerState().now?.plan.url) return this.bringAnew();
    this.source = this.picked?.source ?? null;
    return this.bring();
  }

  /** The server answers again, or at another address. What plays well goes on; what stands still is asked for anew. */
  followServer(): void {
    const { now, status } = playerState();
    if (status === 'error') {
      // Also what a provider sends comes by this line.
      if (this.willPlay && this.trials.isFresh) this.goOn();
    } else if (!this.source?.hasMoved) return;
    else if (now && (status === 'loading' || status === 'buffering')) this.moveAlong();
    else if (status === 'loading') void this.askAgain();
  }

  /** The address that the stream comes from may lead nowhere by now: then a load would never end. */
  moveAlong(startSeconds?: number): boolean {
    const hasMoved = this.source?.hasMoved?.() ?? false;
    if (hasMoved) void this.reload(startSeconds === undefined ? {} : { startSeconds });
    return hasMoved;
  }

  // Leaving a title

  private async leave(watchedTicks?: number | null): Promise<void> {
    const { source } = this;
    const positionTicks = watchedTicks ?? secondsToTicks(videoPosition());
    this.engine.clear();
    if (playerState().now) await source?.ended?.(positionTicks);
  }

  /** The player is free at once; the promise settles when the server knows. */
  async stop(): Promise<void> {
    diag('video', 'stop');
    const stop = this.loads.begin();
    const left = this.leave();
    this.engine.unload();
    this.trials.end();
    this.source = null;
    this.picked = null;
    this.willPlay = false;
    leavePlayer('video');
    freeScreensBehind();
    await left;
    if (this.loads.current(stop)) videoReports.leave();
  }
}
