import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { AccountScope } from '@/accounts/book';
import type { ApiClient } from '@/accounts/client';
import { timeNow } from '@/accounts/clock';
import { describeError } from '@/accounts/errors';
import { drawBehind } from '@/api/behindPlayer';
import { showUserData } from '@/api/cachedUserData';
import { type FilmFile, filmLeftAt, isInFiles, percentageAt } from '@/api/filmPlaces';
import { reportPlaybackProgress, reportPlaybackStart, reportPlaybackStopped } from '@/api/playback';
import { flushWholeOutbox } from '@/api/sendOutbox';
import { subscribeSocket } from '@/api/socket';
import { ticksToSeconds } from '@/api/ticks';
import { forgetTold, noteLeft, noteTold } from '@/api/toldPlaying';
import { getUserData } from '@/api/userData';
import { foldersOf, isMarkedSince, keepPlace, sendSoon } from '@/outbox/outbox';
import { isPlayedAt, userDataAt } from '@/outbox/rules';
import { currentAppState } from '@/platform/appState';
import type { PlayContext } from './context';
import { isPlaceToKeep } from './longPlace';
import {
  outboxOnly,
  type PlaybackReport,
  type PlaySnapshot,
  type ProgressEvent,
  ProgressReporter,
  type ReportTransport,
  reportAccount,
  toServerReport,
  withOutbox,
} from './reports';
import { stopHeard } from './stopHeard';
import type { StreamPlan } from './streamPlan';

/** One stay on a title. */
type Visit = { itemId: string | undefined; played: boolean; left: boolean };
type Standing = PlaySnapshot & { at: number };

/** A paused player may tell its place a little differently. */
const SAME_PLACE_TICKS = 1e7;

const showWatched = (...place: Parameters<typeof showUserData>) => drawBehind(() => showUserData(...place));

/**
 * What becomes of a film when one of its files is left. With the end of the first the server takes it for seen: this counts as
 * later, and is sent after that report.
 */
function showFilm(scope: AccountScope, file: FilmFile, ticks: number, at: number): void {
  const left = filmLeftAt(file, ticks);
  const [film] = file.files;
  if (!left || !film?.Id) return;
  showWatched(scope, film.Id, {
    Played: left.played,
    PlaybackPositionTicks: left.positionTicks,
    PlayedPercentage: percentageAt(file, ticks),
  });
  keepPlace({ ...reportAccount(scope, film), ...left, itemId: film.Id, at: at + 1 });
}

/** So near to its beginning a server keeps no place in an audiobook's file, and so near to its end it takes it for heard. */
const BOOK_MARGIN_TICKS = 300e7;

/** The place is then sent after the report. */
function isPlaceLost({ Type, RunTimeTicks }: BaseItemDto, ticks: number): boolean {
  if (Type !== 'AudioBook' || !RunTimeTicks) return false;
  const isNearEdge = Math.min(ticks, RunTimeTicks - ticks) < BOOK_MARGIN_TICKS;
  return isNearEdge && isPlaceToKeep(ticksToSeconds(ticks), ticksToSeconds(RunTimeTicks));
}

/** A server that can't be asked takes it for heard only when it is told so. */
const isHeard = ({ Type, RunTimeTicks }: BaseItemDto, ticks: number): boolean =>
  Type === 'AudioBook' &&
  ticks >= BOOK_MARGIN_TICKS &&
  !isPlaceToKeep(ticksToSeconds(ticks), ticksToSeconds(RunTimeTicks));

/**
 * Who pauses a book and puts the phone away may go on with it elsewhere. The player then counts as gone: by its next reports, or
 * by itself after minutes, the server would lose the place again.
 */
const isBookPutAway = (item: BaseItemDto, { isPaused, positionTicks }: PlaySnapshot): boolean =>
  isPaused && currentAppState() !== 'active' && isPlaceLost(item, positionTicks);

/** Tiles show how far an item was played before the server knows. Of songs they show nothing. */
function showPlace(scope: AccountScope, item: BaseItemDto, { positionTicks, at, film }: Standing): void {
  const { Id, Type, RunTimeTicks = null } = item;
  if (!Id || Type === 'Audio' || isMarkedSince(scope.userId, [Id, ...foldersOf(item)], at)) return;
  showWatched(scope, Id, userDataAt(positionTicks, RunTimeTicks, at));
  try {
    // Earlier reports may still be on their way when the user closes the app.
    const isLost = isPlaceLost(item, positionTicks);
    const account = reportAccount(scope, item);
    const played = isHeard(item, positionTicks) || account.played;
    keepPlace({ ...account, played, itemId: Id, positionTicks, at: isLost ? at + 1 : at });
    if (film) showFilm(scope, film, positionTicks, at);
  } catch {
    // Without room on the device, the server is told all the same.
  }
}

/** What a report says of the stream. */
type Stream = Pick<StreamPlan, 'mediaSourceId' | 'playSessionId' | 'liveStreamId' | 'playMethod'>;

/** Tells the server what plays and how far it is. */
export class TitleReports {
  private reporter: ProgressReporter | null = null;
  private visit: Visit | null = null;
  private standing: Standing | null = null;
  private show: (standing: Standing) => void = () => {};
  private isBook = false;
  /** Whose place it is. */
  private account: AccountScope = { serverId: '', userId: '' };
  /** The last stop report: the server ends whatever it thinks is playing, so no start may overtake it. */
  private told: Promise<void> = Promise.resolve();
  private place: { itemId: string | undefined; positionTicks: number } | null = null;
  private presence: { api: ApiClient; end(): void } | null = null;

  /** `log`: the part of the app that a failure is noted for. */
  constructor(
    private readonly snapshot: () => PlaySnapshot,
    private readonly log: 'player' | 'audio',
  ) {}

  begin(context: PlayContext, item: BaseItemDto, stream: Stream): void {
    this.stay(context.api);
    // A title that goes on in another stream plays already, and nothing will say so again.
    this.visit = { itemId: item.Id, played: !this.snapshot().isPaused, left: false };
    this.follow(context.scope, this.transport(context, item, this.visit), item, stream);
  }

  /** For a download whose own server can't be told now: it hears of it when that account is signed in. */
  beginOffline(account: AccountScope, item: BaseItemDto): void {
    this.visit = null;
    this.follow(account, outboxOnly(reportAccount(account, item)), item, {
      mediaSourceId: item.MediaSources?.[0]?.Id || item.Id || '',
      playSessionId: null,
      playMethod: 'DirectPlay',
    });
  }

  /** How the player stands, and since when: a place dates from the moment that it was reached. */
  private stand(last: Partial<PlaySnapshot> = {}): Standing {
    const { standing: before } = this;
    const now = { ...this.snapshot(), ...last };
    const isSame =
      before?.isPaused &&
      now.isPaused &&
      Math.abs(before.positionTicks - now.positionTicks) < SAME_PLACE_TICKS;
    this.standing = { ...now, at: isSame ? before.at : timeNow(this.account.serverId) };
    return this.standing;
  }

  private follow(account: AccountScope, transport: ReportTransport, item: BaseItemDto, stream: Stream): void {
    this.account = account;
    this.isBook = item.Type === 'AudioBook';
    this.show = (standing) => showPlace(account, item, standing);
    this.standing = null;
    const snapshot = () => this.stand();
    this.reporter = new ProgressReporter(transport, snapshot, undefined, undefined, (failure) =>
      // The title alone: the failure itself carries the request with its token.
      console.warn(`[${this.log}] progress report failed: ${describeError(failure).title}`),
    );
    this.reporter.start({
      itemId: item.Id ?? '',
      mediaSourceId: stream.mediaSourceId,
      playSessionId: stream.playSessionId,
      liveStreamId: stream.liveStreamId,
      playMethod: stream.playMethod,
      canSeek: true,
    });
  }

  tick(event: ProgressEvent): void {
    if (event === 'Unpause' && this.visit) this.visit.played = true;
    // From now on the system may end the app without a word, and a slow line holds the reports back.
    const isAway = event === 'Background' || (event === 'Pause' && currentAppState() !== 'active');
    if (isAway && this.visit?.played) this.show(this.stand());
    this.reporter?.tick(event);
  }

  /** Settles when the server has heard of the stop, or can't. */
  end(positionTicks: number): Promise<void> {
    const { visit, reporter, account, isBook } = this;
    if (visit) {
      visit.left = true;
      noteLeft(visit.itemId ?? '');
    }
    if (reporter) {
      const standing = this.stand({ positionTicks, isPaused: true });
      if (!visit || visit.played) this.show(standing);
      const corrected = isBook ? visit?.itemId : standing.film?.files[0]?.Id;
      const place = visit?.played ? { itemId: visit.itemId, positionTicks } : null;
      this.place = place;
      this.told = reporter.stop(standing).then(() => {
        if (this.place === place) this.place = null;
        if (corrected && sendSoon(account, corrected)) void flushWholeOutbox();
      });
    }
    this.reporter = null;
    this.visit = null;
    return this.told;
  }

  /** Where the item was left just now, for as long as the server may not know. In ticks; 0 after its end. */
  placeIn(item: BaseItemDto): number | null {
    if (!this.place || this.place.itemId !== item.Id) return null;
    const { positionTicks } = this.place;
    return isPlayedAt(positionTicks, item.RunTimeTicks) && !isInFiles(item) ? 0 : positionTicks;
  }

  /**
   * While this connection is open, the server sees an app that is closed without a word: it keeps the last position
   * it was told. Otherwise it would let the title run on for minutes and store that.
   */
  private stay(api: ApiClient): void {
    if (this.presence?.api === api) return;
    this.leave();
    this.presence = { api, end: subscribeSocket(api, [], () => {}) };
  }

  leave(): void {
    this.presence?.end();
    this.presence = null;
  }

  private transport({ api, scope }: PlayContext, item: BaseItemDto, visit: Visit): ReportTransport {
    const before = this.told;
    const stop = async (report: PlaybackReport, Failed?: true) => {
      const { itemId, mediaSourceId, playSessionId, liveStreamId, positionTicks } = report;
      await reportPlaybackStopped(api, {
        ItemId: itemId,
        MediaSourceId: mediaSourceId,
        PlaySessionId: playSessionId,
        LiveStreamId: liveStreamId,
        PositionTicks: positionTicks,
        Failed,
      });
      forgetTold(itemId);
    };
    const server = withOutbox(
      {
        start: (report) => {
          noteTold(scope, report.itemId);
          if (visit.left) noteLeft(report.itemId);
          return reportPlaybackStart(api, toServerReport(report));
        },
        progress: (report) => reportPlaybackProgress(api, toServerReport(report)),
        stopped: (report) => stop(report),
        withdraw: (report) => stop(report, true),
        // A song has no place that could be lost.
        userData: async () => (item.Type === 'Audio' ? {} : getUserData(api, scope.userId, item.Id ?? '')),
      },
      reportAccount(scope, item),
      // The player means to play a song before there is anything to hear.
      ({ positionTicks }) => visit.played && (item.Type !== 'Audio' || positionTicks > 0),
      (report) => isBookPutAway(item, report),
    );
    return {
      ...server,
      lane: item.Id,
      async start(report) {
        await stopHeard(before);
        // To hear of what was left before it played would only cost the title its played mark.
        if (visit.played || !visit.left) await server.start(report);
      },
      async progress(report, event) {
        await server.progress(report, event);
        if (isBookPutAway(item, report) && sendSoon(scope, report.itemId)) void flushWholeOutbox();
      },
    };
  }
}
