import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { getItem } from '@/api/browse';
import { queryClient, queryKeys } from '@/api/cache';
import { resolvePlayable, stopEncoding } from '@/api/playback';
import { createGate } from '@/net/gates';
import { chaptersOf } from '@/playback/chapters';
import { type PlayContext, playContext } from '@/playback/context';
import { diag, shortId } from '@/playback/diag';
import type { PlayRequest } from '@/playback/players';
import { refreshAfterPlayback } from '@/playback/staleLists';
import {
  initialPlayerState,
  leavePlayer,
  type NowPlaying,
  type PlayerState,
  playerState,
  setPlayerState,
} from '@/playback/store';
import { secondsToTicks, ticksToSecondsExact } from '@/playback/ticks';
import { pickTrickplay } from '@/playback/trickplay';
import { usePlaybackSettings } from '@/settings/playback';
import { fetchExtras } from './extras';
import { type PlannedTitle, planTitle, type TitleWish } from './planning';
import { artworkUrl, loadErrorText, subtitleLine } from './titleInfo';
import { type ReloadOptions, VideoTracks } from './tracks';

const CONTAINERS: (string | undefined)[] = ['Series', 'Season', 'BoxSet'];

type Start = {
  startSeconds: number;
  autoplay?: boolean;
  /** The server was made to prepare a stream of a file that the player could take as it is. */
  forced?: boolean;
};
/** How one title came to follow another. */
type Passage = {
  /** The length of the title that is left, when it counts as watched to its end. */
  watchedTicks?: number | null;
  /** Both are parts of one film. */
  continues?: boolean;
  /** How the player shows the next title; a small one stays small. */
  presentation?: PlayerState['presentation'];
};

/** Brings the server's titles to the player, one at a time, and takes them off it. */
export abstract class VideoLoading extends VideoTracks {
  /** Each load takes a number. What an older one still waits for has no effect any more. */
  private readonly loads = createGate();
  private lastRequest: PlayRequest | null = null;
  /** When a title that was to play last broke, in milliseconds since 1970. */
  protected failedAt = 0;
  /** What reloads under way are to change: a newer one must not lose it. */
  private wish: ReloadOptions = {};
  /** The item whose Dolby sound this device doesn't take out of a stream. */
  protected aacAudioItem: string | null = null;

  // Starting a title

  play(request: PlayRequest): Promise<void> {
    return this.start(request);
  }

  protected async start(
    request: PlayRequest,
    { watchedTicks, continues, presentation = 'full' }: Passage = {},
  ): Promise<void> {
    const load = this.loads.begin();
    const still = <T>(answer: T): T => {
      if (this.loads.current(load)) return answer;
      throw new Error('Another title was picked meanwhile.');
    };
    const { item, startPositionTicks, autoplay, queue = [] } = request;
    diag('video', 'play', {
      id: load,
      item: shortId(item.Id),
      type: item.Type ?? null,
      start: startPositionTicks !== undefined,
    });
    void this.finishCurrent(watchedTicks);
    this.lastRequest = request;
    this.wish = {};
    setPlayerState({ ...initialPlayerState, owner: 'video', status: 'loading', presentation, picked: item });
    try {
      const isContainer = CONTAINERS.includes(item.Type);
      if (isContainer || startPositionTicks === undefined)
        still(await this.reports.settled(item.Id, isContainer));
      const context = playContext();
      const playable = still(await resolvePlayable(context.api, context.scope.userId, item));
      if (!playable?.Id) throw new Error('Nothing to play here yet.');
      const { title, planned, startSeconds } = await this.fetchTitle(
        context,
        playable.Id,
        startPositionTicks,
        still,
      );
      this.begin(
        context,
        planned,
        { startSeconds, autoplay },
        {
          kind: 'video',
          item: title,
          queue,
          segments: [],
          chapters: chaptersOf(title.Chapters, ticksToSecondsExact(title.RunTimeTicks)),
          next: queue[0] ?? null,
          bitrateChoice: null,
          ...(continues && queue.length > 0 && { continues }),
        },
      );
      void this.addExtras(context, title, planned, queue.length > 0);
    } catch (failure) {
      this.fail(load, 'play', failure);
    }
  }

  /** A title whose page was open needs its files only confirmed: both requests then go out at once. */
  private async fetchTitle(
    context: PlayContext,
    itemId: string,
    startTicks: number | undefined,
    still: <T>(answer: T) => T,
  ) {
    const { api, scope } = context;
    const startOf = ({ UserData }: BaseItemDto) =>
      ticksToSecondsExact(startTicks ?? UserData?.PlaybackPositionTicks);
    const plan = (item: BaseItemDto) =>
      planTitle(context, item, {
        startSeconds: startOf(item),
        bitrateChoice: null,
        noDolbyHlsAudio: this.aacAudioItem === itemId,
      });
    const known = queryClient.getQueryData<BaseItemDto>(queryKeys.item(scope, itemId));
    const early = known?.MediaSources && plan(known).catch(() => null);
    const title = still(await getItem(api, scope.userId, itemId));
    return { title, planned: still((await early) || (await plan(title))), startSeconds: startOf(title) };
  }

  private async addExtras(
    context: PlayContext,
    title: BaseItemDto,
    planned: PlannedTitle,
    queued: boolean,
  ): Promise<void> {
    const { subtitles, mediaSourceId } = planned.plan;
    const version = title.MediaSources?.find(({ Id }) => Id === mediaSourceId);
    const usual = subtitles.find(
      ({ index, isText }) => isText && index === version?.DefaultSubtitleStreamIndex,
    );
    if (usual) void this.selectSubtitle(usual.index);
    const extras = await fetchExtras(context, title, planned, queued);
    const { now } = playerState();
    if (now?.item === title) setPlayerState({ now: { ...now, ...extras } });
  }

  private begin(
    context: PlayContext,
    { plan, source, bitrate }: PlannedTitle,
    { startSeconds, autoplay, forced = false }: Start,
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
    this.tracksReset(forced);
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
    this.failedAt = Date.now();
    setPlayerState({ status: 'error', error: loadErrorText(failure), playing: false });
  }

  // Another stream of the same title

  async reload(options: ReloadOptions = {}): Promise<void> {
    const { now } = playerState();
    if (!now) return;
    const load = this.loads.begin();
    this.wish = { ...this.wish, ...options };
    const { bitrateChoice = now.bitrateChoice, autoplay } = this.wish;
    const wish = this.tracksFor(now, this.wish);
    try {
      const context = playContext();
      const planned = await planTitle(context, now.item, { ...wish, bitrateChoice });
      const state = playerState();
      if (!this.loads.current(load) || !state.now) return;
      this.wish = {};
      const startSeconds = this.position();
      const plays = autoplay ?? (state.status === 'error' || this.engine.wantsPlay);
      const ended = this.reports.end(secondsToTicks(startSeconds));
      this.begin(
        context,
        planned,
        { startSeconds, autoplay: plays, forced: wish.forceStream },
        { ...state.now, bitrateChoice },
      );
      const { playSessionId, playMethod } = now.plan;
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

  /** The tracks stay as they are, but for what is to change. */
  private tracksFor({ plan, item }: NowPlaying, change: ReloadOptions): Omit<TitleWish, 'bitrateChoice'> {
    const { audioIndex = plan.audioIndex, subtitleIndex = plan.subtitleIndex } = change;
    return {
      startSeconds: this.position(),
      mediaSourceId: plan.mediaSourceId,
      audioIndex,
      subtitleIndex,
      burnSubtitle: plan.subtitles.some(({ index, url }) => index === subtitleIndex && !url),
      forceStream: this.audioNeedsStream(plan, audioIndex),
      noDolbyHlsAudio: this.aacAudioItem === item.Id,
    };
  }

  retry(): void {
    if (playerState().now) void this.reload();
    else if (this.lastRequest)
      void this.start(this.lastRequest, { presentation: playerState().presentation });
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
    refreshAfterPlayback('Video', now.item);
  }

  /** The player is free at once; the promise settles when the server knows. */
  async stop(): Promise<void> {
    diag('video', 'stop');
    const stop = this.loads.begin();
    this.lastRequest = null;
    const finished = this.finishCurrent();
    leavePlayer('video');
    await finished;
    if (this.loads.current(stop)) this.reports.leave();
  }
}
