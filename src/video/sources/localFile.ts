import type {
  BaseItemDto,
  MediaSourceInfo,
  UserItemDataDto,
} from '@jellyfin/sdk/lib/generated-client/models';
import { useSessionStore } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { filmLeftAt } from '@/api/filmPlaces';
import { secondsToTicks, ticksToSeconds } from '@/api/ticks';
import { inTime } from '@/basics/wait';
import { checkDownloadedFiles } from '@/downloader/downloads';
import { savedPreviews } from '@/downloader/previews';
import { findDownload, localExtraUri, localFileFor, readLocalText } from '@/downloads/lookups';
import type { DownloadRecord } from '@/downloads/records';
import { downloadedAfter } from '@/downloads/shelf';
import { persist } from '@/downloads/store';
import { itemFor, keepUserData } from '@/downloads/userData';
import { isOffline } from '@/net/reachability';
import { outboxPosition } from '@/outbox/outbox';
import { isPlayedAt } from '@/outbox/rules';
import { switchesFileTracks } from '@/platform/video';
import { chaptersOf } from '@/playback/chapters';
import { playContext } from '@/playback/context';
import { isForeign, type ProgressEvent } from '@/playback/reports';
import { refreshAfterPlayback } from '@/playback/staleLists';
import { type NowPlaying, playerState } from '@/playback/store';
import {
  type AudioOption,
  audioOptions,
  NO_PLAN,
  type StreamPlan,
  type SubtitleOption,
  tracksAsIn,
  usualAudio,
} from '@/playback/streamPlan';
import { pickTrickplay } from '@/playback/trickplay';
import { FileTracks } from '../fileTracks';
import { videoPosition, videoReports } from '../snapshot';
import { type Still, type Stream, Unplayable, type VideoSource, type Wish } from '../source';
import { streamErrorText, subtitleLine } from '../titleInfo';
import { type FileRequest, SERVER_PATIENCE_MS } from './filmFile';

/** A download. It plays without its server. */
export class LocalFile implements VideoSource {
  readonly picked: BaseItemDto;
  readonly tracks = new FileTracks();
  readonly fixed = true;

  private constructor(
    private readonly record: DownloadRecord,
    private readonly request: FileRequest,
    readonly next: () => VideoSource | null,
  ) {
    this.picked = record.item;
  }

  /** The item's finished download; null when there is none. */
  static async of(
    item: BaseItemDto,
    request: FileRequest,
    next: () => VideoSource | null,
  ): Promise<LocalFile | null> {
    const record = findDownload(item.Id);
    if (!record || !(await checkDownloadedFiles([record.itemId]))) return null;
    return localFileFor(record.itemId) ? new LocalFile(record, request, next) : null;
  }

  open(wish: Wish, still: Still): Promise<Stream> {
    const { now } = playerState();
    return now ? this.goOn(now, wish, still) : this.begin(still);
  }

  private async begin(still: Still): Promise<Stream> {
    const { record, request } = this;
    const { queue = downloadedAfter(record), film, before, startPositionTicks } = request;
    const fresh = still(await this.askServer());
    const item = fresh ? { ...record.item, ...fresh } : itemFor(record, this.viewer());
    const plan = localPlan(record);
    const { audioIndex, subtitleIndex } = before ? tracksAsIn(before.plan, plan) : plan;
    if (switchesFileTracks) plan.audioIndex = audioIndex ?? plan.audioIndex;
    const previews = still(await savedPreviews(record));
    const startTicks = startPositionTicks ?? videoReports.placeIn(item) ?? this.savedPlace(item, !fresh);
    return {
      ...this.streamOf({
        item,
        plan,
        queue,
        next: queue[0] ?? null,
        film,
        chapters: chaptersOf(item.Chapters, ticksToSeconds(item.RunTimeTicks)),
        trickplay: previews ?? (fresh ? pickTrickplay(item.Trickplay, plan.mediaSourceId) : null),
      }),
      startSeconds: ticksToSeconds(startTicks),
      subtitleIndex: before ? (subtitleIndex ?? undefined) : usualSubtitle(item, plan),
    };
  }

  /** The title has played, from here or from its server: it stays as it was heard and seen, and so does what is known of it. */
  private async goOn(
    { item, plan: before, trickplay }: NowPlaying,
    wish: Wish,
    still: Still,
  ): Promise<Stream> {
    const { audioIndex = before.audioIndex, subtitleIndex = before.subtitleIndex } = wish;
    const plan = localPlan(this.record);
    if (switchesFileTracks && plan.audio.some(({ index }) => index === audioIndex))
      plan.audioIndex = audioIndex;
    if (plan.subtitles.some(({ index }) => index === subtitleIndex)) plan.subtitleIndex = subtitleIndex;
    const previews = still(await savedPreviews(this.record));
    return {
      ...this.streamOf({ item, plan, trickplay: previews ?? trickplay, bitrate: 0, bitrateChoice: null }),
      subtitleIndex: plan.subtitleIndex ?? undefined,
    };
  }

  private streamOf(facts: Stream['facts']): Stream {
    const { item, plan } = facts;
    return {
      facts,
      startSeconds: videoPosition(),
      subtitle: subtitleLine(item),
      loaded: () => {
        void videoReports.end(secondsToTicks(videoPosition()));
        if (isForeign(this.record)) videoReports.beginOffline(this.record, item);
        else videoReports.begin(playContext(), item, plan);
      },
    };
  }

  /** The place that the user has reached by now, on whatever device. */
  private async askServer(): Promise<Partial<BaseItemDto> | null> {
    const { record } = this;
    if (isOffline() || isForeign(record)) return null;
    const { api, scope } = playContext();
    const asked = getItem(api, scope.userId, record.itemId).catch(() => null);
    const answer = await inTime(asked, SERVER_PATIENCE_MS, null);
    if (!answer) return null;
    const { UserData, Chapters, Trickplay } = answer;
    return { UserData, Trickplay, Chapters: Chapters ?? record.item.Chapters };
  }

  /** Whose film it is now: another account of the same server may have saved it. */
  private viewer(): string {
    const { session } = useSessionStore.getState();
    return session && !isForeign(this.record) ? session.userId : this.record.userId;
  }

  private savedPlace({ UserData }: BaseItemDto, alone: boolean): number | undefined {
    const { serverId, itemId } = this.record;
    const waiting = alone ? outboxPosition(serverId, this.viewer(), itemId) : null;
    return waiting ?? UserData?.PlaybackPositionTicks;
  }

  /** For the next time without the server. */
  private keepPlace(positionTicks: number): void {
    const { film } = playerState().now ?? {};
    const left = film && filmLeftAt(film, positionTicks);
    const isOver = isPlayedAt(positionTicks, this.record.item.RunTimeTicks);
    this.keep(isOver ? { Played: true, PlaybackPositionTicks: 0 } : { PlaybackPositionTicks: positionTicks });
    if (left)
      this.keep({ Played: left.played, PlaybackPositionTicks: left.positionTicks }, film.files[0]?.Id);
    persist(true);
  }

  private keep(UserData: Partial<UserItemDataDto>, Id = this.record.itemId): void {
    keepUserData(this.viewer(), [{ Id, UserData }]);
  }

  recover(): Unplayable {
    return new Unplayable(streamErrorText());
  }

  async subtitleText({ index }: SubtitleOption): Promise<string> {
    const saved = this.record.subtitles.find((it) => it.index === index);
    return (saved && (await readLocalText(this.record, saved.file))) ?? '';
  }

  tick(event: ProgressEvent): void {
    // From now on the system may end the app without a word, and stop its timers before.
    if (event === 'Pause' || event === 'Background') this.keepPlace(secondsToTicks(videoPosition()));
    videoReports.tick(event);
  }

  async ended(positionTicks: number): Promise<void> {
    this.keepPlace(positionTicks);
    await videoReports.end(positionTicks);
    refreshAfterPlayback('Video', this.record.item);
  }
}

/** What the user saw last time or usually sees, as the server told it; else what the file says. */
function usualSubtitle({ MediaSources }: BaseItemDto, { subtitles }: StreamPlan): number | undefined {
  const wanted = MediaSources?.[0]?.DefaultSubtitleStreamIndex;
  return subtitles.find(({ index, isDefault }) => (wanted == null ? isDefault : index === wanted))?.index;
}

/** Where the player can't change it, the file's own first one sounds. */
function firstAudio(source: MediaSourceInfo | undefined, audio: AudioOption[]): AudioOption | undefined {
  const wanted = switchesFileTracks ? source?.DefaultAudioStreamIndex : null;
  return audio.find(({ index }) => index === wanted) ?? usualAudio(audio);
}

/** Whether the film can go on from its file as it is heard and seen. */
export function fileHas(
  { item, method, mediaSourceId, subtitles }: DownloadRecord,
  { audioIndex, subtitleIndex, ...plan }: StreamPlan,
): boolean {
  const [source] = item.MediaSources ?? [];
  const isWhole = method === 'original';
  const sound = isWhole
    ? usualAudio(source ? audioOptions(source) : [])?.index
    : source?.DefaultAudioStreamIndex;
  return (
    mediaSourceId === plan.mediaSourceId &&
    ((isWhole && switchesFileTracks) || (sound ?? audioIndex) === audioIndex) &&
    (subtitleIndex === null || subtitles.some(({ index }) => index === subtitleIndex))
  );
}

function localPlan(record: DownloadRecord): StreamPlan {
  const url = localFileFor(record.itemId);
  if (!url) throw new Error('The downloaded file is missing. Download it again.');
  const [source] = record.item.MediaSources ?? [];
  const audio = source && record.method === 'original' ? audioOptions(source) : [];
  return {
    ...NO_PLAN,
    url,
    mediaSourceId: record.mediaSourceId,
    audio,
    subtitles: record.subtitles.map(({ file, ...subtitle }) => ({
      ...subtitle,
      isText: true,
      url: localExtraUri(record, file),
      isExternal: true,
    })),
    audioIndex: firstAudio(source, audio)?.index ?? null,
    isLocal: true,
  };
}
