import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { errorText } from '@/accounts/errors';
import { useSessionStore } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { queryClient, queryKeys } from '@/api/cache';
import { resolvePlayable, stopEncoding } from '@/api/playback';
import type { PlayRequest } from '@/audio/port';
import type { ExternalPlayRequest, LivePlayRequest } from '@/iptv/port';
import { createGate } from '@/net/gates';
import { reportNetworkError } from '@/net/reachability';
import { onAppState } from '@/platform/appState';
import { chaptersOf } from '@/playback/chapters';
import { diag, errorText as logText, shortId } from '@/playback/diag';
import { controlGate, groupAutoplays, playRouter } from '@/playback/groupGates';
import { endPlaysNext, nextUpModeOf, nextUpStartsAt } from '@/playback/nextUp';
import { initialPlayerState, isLive, type NowPlaying, playerState, setPlayerState } from '@/playback/store';
import { dolbyAudioFallback } from '@/playback/streamPlan';
import { secondsToTicks, ticksToSecondsExact } from '@/playback/ticks';
import { pickTrickplay } from '@/playback/trickplay';
import { setVideoPlayback } from '@/playback/videoPort';
import { usePlaybackSettings } from '@/settings/playback';
import { type PlayContext, playContext } from './context';
import type { EngineEvent } from './engine';
import { fetchExtras } from './extras';
import { type PlannedTitle, planTitle } from './planning';
import { artworkUrl, cleanStreamError, subtitleLine } from './titleInfo';
import { refreshAfterPlayback } from './titleReports';
import { type ReloadOptions, VideoTracks } from './tracks';

const FAILED = 'The video could not be played.';
const REFRESH_LATER_MS = 1500;
const CONTAINERS: (string | undefined)[] = ['Series', 'Season', 'BoxSet'];

type Start = { startSeconds: number; autoplay?: boolean };

/** Plays the server's videos, one at a time, and keeps the player store and the server up to date. */
export class VideoSession extends VideoTracks {
  /** Each load takes a number. What an older one still waits for has no effect any more. */
  private readonly loads = createGate();
  private lastRequest: PlayRequest | null = null;
  /** What reloads under way are to change: a newer one must not lose it. */
  private wish: ReloadOptions = {};
  private dismissal: { itemId: string | undefined; at: number } | null = null;
  /** The stream address after whose failure the title was already asked for anew. */
  private recovered: string | null = null;
  /** The item whose Dolby sound this device doesn't take out of a stream. */
  private aacAudioItem: string | null = null;

  constructor() {
    super();
    this.engine.subscribe((event) => this.onEngine(event));
    onAppState((state) => {
      if (state === 'background') this.reportNow('Background');
    });
    useSessionStore.subscribe(({ session }, { session: before }) => {
      const moved = session?.serverUrl !== before?.serverUrl;
      if (moved && playerState().status === 'error') this.recoverAfterAddressSwitch();
    });
  }

  // Starting a title

  play(request: PlayRequest): Promise<void> {
    return this.start(request);
  }

  /** `watchedTicks`: the length of the title that is left, when it counts as watched to its end. */
  private async start(request: PlayRequest, watchedTicks?: number | null, continues = false): Promise<void> {
    const load = this.loads.begin();
    const still = <T>(answer: T): T => {
      if (this.loads.current(load)) return answer;
      throw new Error('Another title was picked meanwhile.');
    };
    const { item, startPositionTicks } = request;
    const startOf = ({ UserData }: BaseItemDto) => ({
      startSeconds: ticksToSecondsExact(startPositionTicks ?? UserData?.PlaybackPositionTicks),
    });
    diag('video', 'play', {
      id: load,
      item: shortId(item.Id),
      type: item.Type ?? null,
      start: startPositionTicks !== undefined,
    });
    void this.finishCurrent(watchedTicks);
    this.lastRequest = request;
    this.wish = {};
    setPlayerState({ ...initialPlayerState, status: 'loading', presentation: 'full' });
    try {
      const isContainer = CONTAINERS.includes(item.Type);
      if (isContainer || startPositionTicks === undefined)
        still(await this.reports.settled(item.Id, isContainer));
      const context = playContext();
      const { api, scope } = context;
      const playable = still(await resolvePlayable(api, scope.userId, item));
      if (!playable?.Id) throw new Error('Nothing to play here yet.');
      const plan = (title: BaseItemDto) =>
        planTitle(context, title, { ...startOf(title), bitrateChoice: null });
      // A title whose page was open needs its files only confirmed: both requests go out at once.
      const known = queryClient.getQueryData<BaseItemDto>(queryKeys.item(scope, playable.Id));
      const early = known?.MediaSources && plan(known).catch(() => null);
      const title = still(await getItem(api, scope.userId, playable.Id));
      const planned = still((await early) || (await plan(title)));
      const { startSeconds } = startOf(title);
      const queue = request.queue ?? [];
      const duration = ticksToSecondsExact(title.RunTimeTicks);
      this.begin(
        context,
        planned,
        { startSeconds, autoplay: request.autoplay },
        {
          kind: 'video',
          item: title,
          queue,
          segments: [],
          chapters: chaptersOf(title.Chapters, duration),
          next: queue[0] ?? null,
          bitrateChoice: null,
          ...(continues && queue.length > 0 && { continues }),
        },
      );
      void fetchExtras(context, title, planned, queue.length > 0).then((extras) => {
        const { now } = playerState();
        if (now?.item === title) setPlayerState({ now: { ...now, ...extras } });
      });
      const version = title.MediaSources?.find(({ Id }) => Id === planned.plan.mediaSourceId);
      const subtitle = planned.plan.subtitles.find(
        ({ index, isText }) => isText && index === version?.DefaultSubtitleStreamIndex,
      );
      if (subtitle) void this.selectSubtitle(subtitle.index);
    } catch (failure) {
      this.fail(load, 'play', failure);
    }
  }

  private begin(
    context: PlayContext,
    { plan, source, bitrate }: PlannedTitle,
    { startSeconds, autoplay }: Start,
    title: Omit<NowPlaying, 'plan' | 'trickplay' | 'bitrate'>,
  ): void {
    const { item } = title;
    const trickplay = pickTrickplay(item.Trickplay, plan.mediaSourceId);
    const duration = ticksToSecondsExact(item.RunTimeTicks) || playerState().duration;
    setPlayerState({
      now: { ...title, plan, trickplay, bitrate },
      status: 'loading',
      error: null,
      position: startSeconds,
      duration,
      video: null,
    });
    const loadsAhead =
      usePlaybackSettings.getState().loadWholeVideo && !source.IsInfiniteStream && item.Type !== 'TvChannel';
    this.engine.load({
      uri: plan.url,
      isHls: plan.isHls,
      startSeconds,
      title: item.Name || 'Video',
      subtitle: subtitleLine(item),
      artworkUri: artworkUrl(item, context),
      autoplay,
      loadAhead: loadsAhead ? { durationSeconds: duration } : null,
    });
    const { rate } = playerState();
    if (rate !== 1) this.engine.setRate(rate);
    this.reports.begin(context, item, plan);
  }

  private fail(load: number, step: 'play' | 'reload', failure: unknown): void {
    if (!this.loads.current(load)) return;
    console.warn(`[player] ${step} failed`);
    setPlayerState({
      status: 'error',
      error: cleanStreamError(errorText(failure)) ?? FAILED,
      playing: false,
    });
  }

  // Another stream of the same title

  async reload(options: ReloadOptions = {}): Promise<void> {
    const { now } = playerState();
    if (!now) return;
    const load = this.loads.begin();
    this.wish = { ...this.wish, ...options };
    const { plan } = now;
    const { audioIndex = plan.audioIndex, subtitleIndex = plan.subtitleIndex } = this.wish;
    const { bitrateChoice = now.bitrateChoice, autoplay } = this.wish;
    try {
      const context = playContext();
      const planned = await planTitle(context, now.item, {
        startSeconds: this.position(),
        bitrateChoice,
        mediaSourceId: plan.mediaSourceId,
        audioIndex,
        subtitleIndex,
        burnSubtitle: plan.subtitles.some(({ index, url }) => index === subtitleIndex && !url),
        forceStream: this.audioNeedsStream(plan, audioIndex),
        noDolbyHlsAudio: this.aacAudioItem === now.item.Id,
      });
      const state = playerState();
      if (!this.loads.current(load) || !state.now) return;
      this.wish = {};
      const startSeconds = this.position();
      const plays = state.status === 'error' || this.engine.wantsPlay;
      const ended = this.reports.end(secondsToTicks(startSeconds));
      this.begin(
        context,
        planned,
        { startSeconds, autoplay: autoplay ?? plays },
        { ...state.now, bitrateChoice },
      );
      const { playSessionId, playMethod } = plan;
      // The player may have asked for a last piece of the old stream, which would start its conversion again.
      if (playMethod === 'Transcode' && playSessionId)
        void ended.then(() => stopEncoding(context.api, context.server.deviceId, playSessionId));
    } catch (failure) {
      if (!this.loads.current(load)) return;
      this.wish = {};
      this.engine.pause();
      void this.reports.end(secondsToTicks(this.position()));
      this.fail(load, 'reload', failure);
    }
  }

  retry(): void {
    if (playerState().now) void this.reload();
    else if (this.lastRequest) void this.play(this.lastRequest);
  }

  /** Bits per second; null for what the settings allow. */
  async setQuality(bitrateChoice: number | null): Promise<void> {
    const { now } = playerState();
    if (now && now.bitrateChoice !== bitrateChoice) await this.reload({ bitrateChoice });
  }

  // Leaving a title

  private async finishCurrent(watchedTicks?: number | null): Promise<void> {
    const { now } = playerState();
    const positionTicks = watchedTicks ?? secondsToTicks(this.position());
    this.engine.unload();
    if (!now) return;
    await this.reports.end(positionTicks);
    refreshAfterPlayback(now.item);
  }

  /** The player is free at once; the promise settles when the server knows. */
  async stop(): Promise<void> {
    diag('video', 'stop');
    const stop = this.loads.begin();
    const finished = this.finishCurrent();
    setPlayerState(initialPlayerState);
    await finished;
    if (this.loads.current(stop)) this.reports.leave();
  }

  /** The player was made small: what the screens behind it show may be old. */
  refreshLists(): void {
    this.reportNow();
    setTimeout(() => refreshAfterPlayback(playerState().now?.item), REFRESH_LATER_MS);
  }

  // Live channels and titles of other providers: none can be added yet, so there is never one to move in

  async playLive(_request: LivePlayRequest): Promise<void> {
    throw new Error('Live TV does not play in this version yet.');
  }
  async playExternal(_request: ExternalPlayRequest): Promise<void> {
    throw new Error('This does not play in this version yet.');
  }
  /** To the channel so many places on. */
  zap(_step: number): void {}
  playChannelAt(_index: number): void {}
  /** Null for the stream's own. */
  setExternalQuality(_id: string | null): void {}

  // The next title

  dismissNext(at: number): void {
    const { now } = playerState();
    this.dismissal = now && { itemId: now.item.Id, at };
  }

  async playNext(): Promise<void> {
    const { now, duration } = playerState();
    if (!now?.next) return;
    const { item, next, queue, segments, continues } = now;
    const rest = queue[0]?.Id === next.Id ? queue.slice(1) : [];
    const request = playRouter.route({ item: next, queue: rest, startPositionTicks: 0 }, 'next');
    if (!request) return;
    const credits = nextUpModeOf(now) === 'credits' ? nextUpStartsAt(segments, duration) : null;
    const watched = credits !== null && this.position() >= credits;
    await this.start(request, watched ? item.RunTimeTicks : null, continues);
  }

  private onEnded(now: NowPlaying): void {
    const { duration } = playerState();
    const mode = nextUpModeOf(now);
    const playsNext = endPlaysNext({
      mode,
      autoplay: (usePlaybackSettings.getState().autoplayNext || !!now.continues) && groupAutoplays(),
      hasNext: !!now.next,
      startsAt: nextUpStartsAt(now.segments, duration, mode),
      dismissedAt: this.dismissal?.itemId === now.item.Id ? (this.dismissal?.at ?? null) : null,
    });
    if (playsNext) {
      void this.playNext();
      return;
    }
    setPlayerState({ status: 'ended', playing: false });
    if (!controlGate.active) void this.stop();
  }

  // What the engine tells

  private onEngine(event: EngineEvent): void {
    const { now, status, playing } = playerState();
    if (!now) return;
    switch (event.type) {
      case 'status':
        if (event.status === 'error') this.onError(event.error);
        else if (status === 'error') return;
        else if (event.status === 'ready') setPlayerState({ status: 'ready' });
        else if (event.status === 'loading' && status !== 'loading') setPlayerState({ status: 'buffering' });
        return;
      case 'playing':
        if (event.playing === playing) return;
        setPlayerState({ playing: event.playing });
        this.reportNow(event.playing ? 'Unpause' : 'Pause');
        return;
      case 'time':
        setPlayerState({ position: event.position, buffered: event.buffered });
        this.autoSkipAt(event.position);
        return;
      case 'duration':
        if (event.duration > 0 && !isLive(now)) setPlayerState({ duration: event.duration });
        return;
      case 'embedded':
        if (now.live || now.external) this.streamTracks.onTracks(event.tracks);
        else this.onFileTracks(event.tracks);
        return;
      case 'ended':
        this.onEnded(now);
        return;
      case 'rate':
        setPlayerState({ rate: event.rate });
        return;
      case 'muted':
        setPlayerState({ muted: event.muted });
        return;
      case 'pip':
        setPlayerState({ pip: event.active });
        return;
      case 'video':
        setPlayerState({ video: event.video });
    }
  }

  private onError(message: string | undefined): void {
    diag('video', 'error', { message: message ? logText(message) : '' });
    if (this.recoverAfterAddressSwitch() || this.retryWithAacAudio()) return;
    setPlayerState({ status: 'error', error: cleanStreamError(message) ?? FAILED, playing: false });
    void this.reports.end(secondsToTicks(this.position()));
    // The server may have moved: the session then takes its new address, and the title goes on from there.
    reportNetworkError();
  }

  private recoverAfterAddressSwitch(): boolean {
    const url = playerState().now?.plan.url;
    const { session } = useSessionStore.getState();
    if (!url || !session || url.startsWith(`${session.serverUrl}/`) || this.recovered === url) return false;
    this.recovered = url;
    void this.reload();
    return true;
  }

  private retryWithAacAudio(): boolean {
    const { now } = playerState();
    if (!now?.item.Id || this.aacAudioItem === now.item.Id || !dolbyAudioFallback(now.plan)) return false;
    this.aacAudioItem = now.item.Id;
    void this.reload();
    return true;
  }
}

let session: VideoSession | null = null;
export function videoSession(): VideoSession {
  session ??= new VideoSession();
  return session;
}
setVideoPlayback(videoSession);
