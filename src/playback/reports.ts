import type {
  BaseItemDto,
  PlaybackProgressInfo,
  PlayMethod,
  UserItemDataDto,
} from '@jellyfin/sdk/lib/generated-client/models';
import { sameServerId } from '@/accounts/addresses';
import type { AccountScope } from '@/accounts/book';
import { timeNow } from '@/accounts/clock';
import { useSessionStore } from '@/accounts/session';
import { addToOutbox } from '@/api/cachedUserData';
import { type FilmFile, isInFiles } from '@/api/filmPlaces';
import { isOffline, reportNetworkError } from '@/net/reachability';
import { clearOutboxFor, foldersOf, isMarkedSince, unplayedDateOf } from '@/outbox/outbox';
import { isLater, isPlayedAt } from '@/outbox/rules';
import { inTurn } from '@/outbox/turns';

/** What stays the same while an item plays. */
export type PlayFields = {
  itemId: string;
  mediaSourceId: string;
  playSessionId: string | null;
  liveStreamId?: string | null;
  playMethod: PlayMethod;
  canSeek: boolean;
};

/** How the player stands at the moment of a report. */
export type PlaySnapshot = {
  positionTicks: number;
  isPaused: boolean;
  isMuted?: boolean;
  volumeLevel?: number | null;
  playbackRate: number;
  audioStreamIndex?: number | null;
  subtitleStreamIndex?: number | null;
  /** Ids of what is queued, the playing item first. */
  queue?: string[];
  film?: FilmFile;
  /** Since when, for a player that rests. */
  at?: number;
};

export type PlaybackReport = PlayFields & PlaySnapshot & { at: number };

export type ProgressEvent =
  | 'TimeUpdate'
  | 'Pause'
  | 'Unpause'
  | 'Seek'
  | 'VolumeChange'
  | 'Background'
  | 'AudioTrackChange'
  | 'SubtitleTrackChange';

export type ReportTransport = {
  /** Shared with whatever else changes the same on the server. */
  lane?: string;
  start(report: PlaybackReport): Promise<unknown>;
  progress(report: PlaybackReport, event: ProgressEvent): Promise<unknown>;
  stopped(report: PlaybackReport): Promise<unknown>;
};

const PROGRESS_INTERVAL_MS = 10_000;
export const REPORT_QUEUE_MAX = 100;

type Timer = { start(tick: () => void, ms: number): unknown; stop(handle: unknown): void };
const defaultTimer: Timer = {
  start: (tick, ms) => setInterval(tick, ms),
  stop: (handle) => clearInterval(handle as ReturnType<typeof setInterval>),
};

/** Reports one item, from its start to its stop, each report after the one before it. */
export class ProgressReporter {
  private state: 'idle' | 'active' | 'stopped' = 'idle';
  private fields: PlayFields | null = null;
  private handle: unknown;
  private sent: Promise<void> = Promise.resolve();
  private newest = 0;
  private lastJump = 0;

  constructor(
    private readonly transport: ReportTransport,
    private readonly snapshot: () => PlaySnapshot,
    private readonly timer: Timer = defaultTimer,
    private readonly interval = PROGRESS_INTERVAL_MS,
    private readonly onError: (failure: unknown) => void = () => {},
  ) {}

  get current() {
    return this.state;
  }

  start(fields: PlayFields): void {
    if (this.state === 'active') return;
    this.state = 'active';
    this.fields = fields;
    void this.send((report) => this.transport.start(report));
    this.handle = this.timer.start(() => this.tick('TimeUpdate'), this.interval);
  }

  tick(event: ProgressEvent): void {
    if (this.state !== 'active') return;
    const number = ++this.newest;
    if (event === 'Seek') this.lastJump = number;
    void this.send(async (report) => {
      // Where a slow server let several wait, the newest says it all.
      const isOld =
        (event === 'TimeUpdate' && number < this.newest) || (event === 'Seek' && number < this.lastJump);
      if (!isOld) await this.transport.progress(report, event);
    });
  }

  /** Settles once this and every earlier report has been delivered or has failed. */
  stop(last: Partial<PlaySnapshot> = {}): Promise<void> {
    if (this.state !== 'active') return this.sent;
    this.state = 'stopped';
    this.newest++;
    this.timer.stop(this.handle);
    return this.send((report) => this.transport.stopped(report), last);
  }

  private send(
    deliver: (report: PlaybackReport) => Promise<unknown>,
    last?: Partial<PlaySnapshot>,
  ): Promise<void> {
    if (!this.fields) return this.sent;
    // Made now, whenever it goes out: it tells how the player stands at this moment.
    const report = { at: timeNow(), ...this.fields, ...this.snapshot(), ...last };
    report.positionTicks = Math.max(0, Math.round(report.positionTicks));
    const { lane } = this.transport;
    const sent = lane ? inTurn(lane, () => deliver(report)) : this.sent.then(() => deliver(report));
    this.sent = sent.then(() => {}, this.onError);
    return this.sent;
  }
}

export const toServerReport = (
  report: PlayFields & PlaySnapshot,
): PlaybackProgressInfo & { PlaybackRate: number } => ({
  ItemId: report.itemId,
  MediaSourceId: report.mediaSourceId,
  PlaySessionId: report.playSessionId,
  LiveStreamId: report.liveStreamId,
  PlayMethod: report.playMethod,
  CanSeek: report.canSeek,
  PositionTicks: report.positionTicks,
  IsPaused: report.isPaused,
  IsMuted: report.isMuted,
  PlaybackRate: report.playbackRate,
  AudioStreamIndex: report.audioStreamIndex ?? undefined,
  SubtitleStreamIndex: report.subtitleStreamIndex ?? -1,
  VolumeLevel: typeof report.volumeLevel === 'number' ? Math.round(report.volumeLevel) : undefined,
  NowPlayingQueue: report.queue?.length
    ? report.queue.slice(0, REPORT_QUEUE_MAX).map((Id) => ({ Id }))
    : undefined,
});

/** Whose progress it is. `played`: whether the item counts as played wherever it is left. */
export type ReportAccount = AccountScope & {
  runTimeTicks: number | null;
  played?: boolean;
  folders?: string[];
  unplayedDate?: number;
};

/**
 * What is kept must say what the server makes of a report: a song is played once it starts, a book at its very end. A film
 * isn't over with the first of its files.
 */
export const reportAccount = ({ serverId, userId }: AccountScope, item: BaseItemDto): ReportAccount => {
  const { Type, RunTimeTicks = null } = item;
  return {
    serverId,
    userId,
    runTimeTicks: Type === 'AudioBook' ? null : RunTimeTicks,
    played: isInFiles(item) ? false : Type === 'Audio' || undefined,
    folders: foldersOf(item),
    unplayedDate: unplayedDateOf({ serverId, userId }, item),
  };
};

/** It may have taken a while to fail: what the user did since then is newer. */
const keep = (account: ReportAccount, { itemId, positionTicks, at }: PlaybackReport) =>
  addToOutbox({ ...account, itemId, positionTicks, at });

export type ServerTransport = ReportTransport & {
  /** What the server has of the user's place by now. */
  userData(): Promise<Partial<UserItemDataDto>>;
  /** Stops without a word of the place. */
  withdraw(report: PlaybackReport): Promise<unknown>;
};

/** After so long a pause somebody may have gone on with the title in another room. */
const REST_MS = 60_000;

/**
 * Keeps the position on the device for as long as the server doesn't have it. `hasPlayed`: whether there is anything to
 * tell of a title whose start the server hasn't heard. `isLeft`: whether the player counts as gone after a report.
 */
export function withOutbox(
  server: ServerTransport,
  account: ReportAccount,
  hasPlayed: (report: PlaybackReport) => boolean,
  isLeft: (report: PlaybackReport) => boolean = () => false,
): ReportTransport {
  let startedAt = 0;
  /** Since when the player has rested at a place that was passed elsewhere. */
  let passedAt: number | null = null;
  /** A title that has started counts as unplayed, until its server hears of the end. */
  let { unplayedDate } = account;
  const keepHere = (report: PlaybackReport) => keep({ ...account, unplayedDate }, report);
  async function deliver(report: PlaybackReport, send: () => Promise<unknown>) {
    if (report.at !== passedAt) {
      if (!startedAt && !hasPlayed(report)) return;
      if (isOffline()) return keepHere(report);
      try {
        if (await isPassed(report)) await withdraw(report);
        else {
          await start(report);
          await send();
          if (isPlayedAt(report.positionTicks, account.runTimeTicks)) unplayedDate = undefined;
        }
      } catch (failure) {
        keepHere(report);
        reportNetworkError();
        throw failure;
      }
    }
    clearOutboxFor(account.userId, report.itemId, report.at);
  }
  /** Only the start makes a song a played one, and takes that mark from a film: one that was lost comes later. */
  async function start(report: PlaybackReport) {
    if (startedAt) return;
    await server.start(report);
    startedAt = timeNow(account.serverId);
    // Of a book, and of a film in several files, the server may say that it was played when it goes on.
    if (account.runTimeTicks && !report.film) unplayedDate = startedAt;
  }
  /** If it plays on after all, that is a new start. */
  async function withdraw(report: PlaybackReport) {
    await server.withdraw(report);
    passedAt = report.at;
    startedAt = 0;
    unplayedDate = undefined;
  }
  /** To repeat the old place would undo what was watched, or marked as played, elsewhere. */
  async function isPassed(report: PlaybackReport): Promise<boolean> {
    const at = Math.max(report.at, startedAt);
    if (isMarkedSince(account.userId, [report.itemId, ...(account.folders ?? [])], at)) return true;
    if (timeNow(account.serverId) - at < REST_MS) return false;
    const { LastPlayedDate, Played } = await server.userData();
    return isLater(LastPlayedDate, at) || (!!startedAt && !!Played);
  }
  return {
    async start(report) {
      if (isOffline()) return;
      try {
        await start(report);
      } catch (failure) {
        reportNetworkError();
        throw failure;
      }
    },
    progress: (report, event) =>
      deliver(report, async () => {
        await server.progress(report, event);
        if (isLeft(report)) await withdraw(report);
      }),
    stopped: (report) => deliver(report, () => server.stopped(report)),
  };
}

/** For what another account's server is to hear of later. */
export const outboxOnly = (account: ReportAccount): ReportTransport => ({
  start: async () => {},
  progress: async (report) => keep(account, report),
  stopped: async (report) => keep(account, report),
});

const isForeignDownload = (record: { serverId?: string | null }, serverId: string): boolean =>
  !!record.serverId && !!serverId && !sameServerId(record.serverId, serverId);

/** Saved from a server that isn't the one signed in to: what is played reaches it later. */
export function isForeign(record: { serverId?: string | null }): boolean {
  const { session } = useSessionStore.getState();
  return !session || isForeignDownload(record, session.serverId);
}
