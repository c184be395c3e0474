import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isAstray } from '@/accounts/gatekeeper';
import { useSessionStore } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { queryClient, queryKeys } from '@/api/cache';
import { nextOnDevice } from '@/api/deviceCopies';
import { getText, resolvePlayable, stopEncoding } from '@/api/playback';
import { secondsToTicks, ticksToSeconds } from '@/api/ticks';
import { finishedDownload } from '@/downloads/lookups';
import { isNetworkError, isOffline, serverOrLocal } from '@/net/reachability';
import { chaptersOf } from '@/playback/chapters';
import { type PlayContext, playContext } from '@/playback/context';
import { playRouter } from '@/playback/groupGates';
import type { PlayRequest } from '@/playback/players';
import type { ProgressEvent } from '@/playback/reports';
import { refreshAfterPlayback } from '@/playback/staleLists';
import { type NowPlaying, playerState } from '@/playback/store';
import { currentAddress } from '@/playback/streamAddress';
import { dolbyAudioFallback, type SubtitleOption, tracksAsIn } from '@/playback/streamPlan';
import { pickTrickplay } from '@/playback/trickplay';
import { FileTracks } from '../fileTracks';
import { videoPosition, videoReports } from '../snapshot';
import { type Still, type Stream, Unplayable, type VideoSource, type Wish } from '../source';
import { artworkUrl, streamErrorText, subtitleLine } from '../titleInfo';
import { fetchExtras, followingEpisode } from './extras';
import { type FileRequest, goingOn, withFilmFile } from './filmFile';
import { fileHas, LocalFile } from './localFile';
import { type PlannedTitle, planTitle, type TitleWish } from './planning';

/** The item whose Dolby sound this device doesn't take out of a stream. */
let aacAudioItem: string | null = null;

/**
 * To draw a subtitle of pictures takes a conversion, so one that the file itself recommends stays off. Any other is on only
 * because the user wants it.
 */
const isWishedPicture = ({ isText, isDefault, isForced, isExternal }: SubtitleOption): boolean =>
  !isText && !isDefault && !isForced && !isExternal;

type Playing = {
  item: BaseItemDto;
  context: PlayContext;
  planned: PlannedTitle;
  /** The chosen audio track sounds only because the server was made to prepare a stream. */
  forced: boolean;
};

/** A title of the signed-in server, which decides how it is sent. */
export class ServerTitle implements VideoSource {
  readonly picked: BaseItemDto;
  readonly tracks = new FileTracks();
  /** What the player has of the title. */
  private playing: Playing | null = null;
  private request: FileRequest;

  constructor(request: PlayRequest) {
    this.picked = request.item;
    this.request = goingOn(request);
  }

  /** A film stays as it is seen and heard, whatever files it has. */
  get keepsRate(): boolean {
    return !!this.request.before;
  }

  async open(wish: Wish, still: Still): Promise<Stream | VideoSource> {
    if (!this.playing) return this.find(still);
    const saved = this.hasFile(wish) ? still(await this.savedCopy(this.playing.item)) : null;
    return saved ?? this.change(this.playing, wish);
  }

  /** Whether the film's own file can take over. Without the server any does that is here. */
  hasFile(wish: Wish = {}): boolean {
    const { now } = playerState();
    const record = finishedDownload(now?.item.Id);
    return !!now && !!record && (isOffline() || fileHas(record, { ...now.plan, ...wish }));
  }

  // The first stream

  private async find(still: Still): Promise<Stream | VideoSource> {
    const saved = still(await this.choose(this.request.item));
    if (saved) return saved;
    const context = playContext();
    const { api, scope } = context;
    const { item: picked } = this.request;
    const playable = still(
      await serverOrLocal(
        () => resolvePlayable(api, scope.userId, picked),
        () => nextOnDevice(scope, picked),
      ),
    );
    if (!playable?.Id) throw new Error('Nothing to play here yet.');
    const savedPart = still(await this.choose(playable));
    if (savedPart) return savedPart;
    const { item, queue = [], film, before } = this.request;
    const { title: told, planned: asItIs, startSeconds } = await this.fetch(context, item.Id ?? '', still);
    const title = film ? { ...told, Name: film.files[0]?.Name } : told;
    const { planned, forced, subtitle } = still(await this.withTracks(context, title, asItIs));
    const stream = this.streamOf({ item: title, context, planned, forced }, startSeconds);
    const chapters = chaptersOf(title.Chapters, ticksToSeconds(title.RunTimeTicks));
    return {
      ...stream,
      facts: {
        ...stream.facts,
        queue,
        next: queue[0] ?? null,
        chapters,
        film,
        bitrateChoice: before?.bitrateChoice ?? null,
      },
      subtitleIndex: subtitle?.isText ? subtitle.index : undefined,
      extras: (furnish) => void fetchExtras(context, title, planned, this.request, furnish),
    };
  }

  /** With the sound and the subtitle of the film's last file, else with those that the server names. */
  private async withTracks(context: PlayContext, title: BaseItemDto, asItIs: PlannedTitle) {
    const { plan } = asItIs;
    const { mediaSourceId } = plan;
    const version = title.MediaSources?.find(({ Id }) => Id === mediaSourceId);
    const { before } = this.request;
    const { audioIndex, subtitleIndex } = before
      ? tracksAsIn(before.plan, plan)
      : { audioIndex: null, subtitleIndex: version?.DefaultSubtitleStreamIndex };
    const subtitle = plan.subtitles.find(({ index }) => index === subtitleIndex);
    const burnSubtitle = !!subtitle && (before ? !subtitle.url : isWishedPicture(subtitle));
    const otherSound = audioIndex === plan.audioIndex ? null : audioIndex;
    const forced = this.tracks.needStream(plan, otherSound, false);
    const wish = {
      mediaSourceId,
      audioIndex: otherSound ?? undefined,
      subtitleIndex: burnSubtitle ? subtitle.index : null,
      burnSubtitle,
      forceStream: forced,
    };
    const isOther = burnSubtitle || otherSound !== null;
    const other = isOther ? await this.plan(context, title, wish).catch(() => null) : null;
    if (!other || (burnSubtitle && !other.plan.burnedSubtitle))
      return { planned: asItIs, forced: false, subtitle };
    return { planned: other, forced, subtitle };
  }

  /** Settles which file it is. Gives the device's own copy of that. */
  private async choose(item: BaseItemDto): Promise<LocalFile | null> {
    this.request = await withFilmFile({ ...this.request, item });
    return this.savedCopy(this.request.item);
  }

  private savedCopy = (item: BaseItemDto): Promise<LocalFile | null> =>
    LocalFile.of(item, this.request, () => titleAfter(following(this.request)));

  /** Both requests go out at once. The answer holds unless there turn out to be versions to choose from. */
  private async fetch(context: PlayContext, itemId: string, still: Still) {
    const { api, scope } = context;
    const { item } = this.request;
    const known = queryClient.getQueryData<BaseItemDto>(queryKeys.item(scope, itemId)) ?? item;
    // To ask for a channel opens it.
    const early =
      (known.MediaSources || item.Type === 'Movie' || item.Type === 'Episode') &&
      this.plan(context, known).catch((failure) => {
        // A server that hangs would only let the viewer wait twice.
        if (isNetworkError(failure)) throw failure;
        return null;
      });
    const [title, answer] = still(await Promise.all([getItem(api, scope.userId, itemId), early]));
    const isSure = !!known.MediaSources || (title.MediaSources?.length ?? 0) < 2;
    const planned = (isSure && answer) || still(await this.plan(context, title));
    return { title, planned, startSeconds: this.startOf(title) };
  }

  private startOf = (item: BaseItemDto): number =>
    ticksToSeconds(
      this.request.startPositionTicks ?? videoReports.placeIn(item) ?? item.UserData?.PlaybackPositionTicks,
    );

  private plan = (context: PlayContext, item: BaseItemDto, wish: Partial<TitleWish> = {}) =>
    planTitle(context, item, {
      startSeconds: this.startOf(item),
      bitrateChoice: this.request.before?.bitrateChoice ?? null,
      noDolbyHlsAudio: aacAudioItem === item.Id,
      ...wish,
    });

  // Another stream of the same title

  private async change({ item, forced }: Playing, wish: Wish): Promise<Stream> {
    const { now } = playerState();
    if (!now) throw new Error('Nothing plays.');
    const { plan } = now;
    const { audioIndex = plan.audioIndex, subtitleIndex = plan.subtitleIndex } = wish;
    const { bitrateChoice = now.bitrateChoice, startSeconds = videoPosition() } = wish;
    const forceStream = this.tracks.needStream(plan, audioIndex, forced);
    const context = playContext();
    const planned = await planTitle(context, item, {
      startSeconds,
      mediaSourceId: plan.mediaSourceId,
      audioIndex,
      subtitleIndex,
      bitrateChoice,
      burnSubtitle: plan.subtitles.some(({ index, url }) => index === subtitleIndex && !url),
      forceStream,
      noDolbyHlsAudio: aacAudioItem === item.Id,
    });
    const stream = this.streamOf({ item, context, planned, forced: forceStream }, startSeconds);
    return { ...stream, facts: { ...stream.facts, bitrateChoice } };
  }

  private streamOf(playing: Playing, startSeconds: number): Stream {
    const { item, context, planned } = playing;
    const { plan, source, bitrate } = planned;
    return {
      facts: { item, plan, bitrate, trickplay: pickTrickplay(item.Trickplay, plan.mediaSourceId) },
      startSeconds,
      subtitle: subtitleLine(item),
      artworkUri: artworkUrl(item, context),
      loadsAhead: !source.IsInfiniteStream && item.Type !== 'TvChannel',
      loaded: () => {
        const before = this.playing;
        this.playing = playing;
        const ended = videoReports.end(secondsToTicks(videoPosition()));
        videoReports.begin(context, item, plan);
        if (before) void ended.then(() => endConversion(before));
      },
    };
  }

  hasMoved(): boolean {
    const { session } = useSessionStore.getState();
    const { scope, server } = this.playing?.context ?? {};
    const isElsewhere =
      !!server && session?.serverId === scope?.serverId && session?.serverUrl !== server.baseUrl;
    return isElsewhere || this.isAstray();
  }

  isAstray(): boolean {
    const { server } = this.playing?.context ?? {};
    return !!server?.key && isAstray(server.baseUrl, server.key);
  }

  recover(): 'again' | Unplayable {
    const { now } = playerState();
    if (this.hasMoved()) return 'again';
    if (now?.item.Id && now.item.Id !== aacAudioItem && dolbyAudioFallback(now.plan)) {
      aacAudioItem = now.item.Id;
      return 'again';
    }
    return new Unplayable(streamErrorText());
  }

  next(): VideoSource | null | Promise<VideoSource | null> {
    const known = following(this.request);
    return known.next ? titleAfter(known) : this.askNext();
  }

  private async askNext(): Promise<VideoSource | null> {
    const { item, film } = this.request;
    const next = await followingEpisode(playContext(), item, film).catch(() => null);
    return titleAfter({ next, queue: [] });
  }

  async subtitleText({ url }: SubtitleOption, timeoutMs: number): Promise<string> {
    const { api, server } = playContext();
    return getText(api, currentAddress(server, url ?? ''), { timeoutMs });
  }

  tick(event: ProgressEvent): void {
    videoReports.tick(event);
  }

  async ended(positionTicks: number): Promise<void> {
    await videoReports.end(positionTicks);
    refreshAfterPlayback('Video', this.playing?.item);
  }
}

/** The player may have asked for a last piece of the old stream, which would start its conversion again. */
async function endConversion({ context, planned: { plan } }: Playing): Promise<void> {
  const { playMethod, playSessionId } = plan;
  if (playMethod === 'Transcode' && playSessionId)
    await stopEncoding(context.api, context.server.deviceId, playSessionId);
}

type Following = Pick<NowPlaying, 'next' | 'queue'>;

/** What was queued behind the title, or comes after it in its series. A film that is still to come is left out as a whole. */
function following({ queue = [], film }: FileRequest): Following {
  const { now } = playerState();
  if (now) return now;
  const rest = film ? queue.slice(film.files.length - 1 - film.at) : queue;
  return { next: rest[0] ?? null, queue: rest };
}

/** A group may take it. */
function titleAfter({ next, queue }: Following): ServerTitle | null {
  if (!next) return null;
  const rest = queue[0]?.Id === next.Id ? queue.slice(1) : [];
  const request = playRouter.route({ item: next, queue: rest, startPositionTicks: 0 }, 'next');
  return request && new ServerTitle(request);
}
