import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ApiClient } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { useSessionStore } from '@/accounts/session';
import { queryClient, queryKeys, scopeKey } from '@/api/cache';
import { reportPlaybackProgress, reportPlaybackStart, reportPlaybackStopped } from '@/api/playback';
import { subscribeSocket } from '@/api/socket';
import {
  type PlaySnapshot,
  type ProgressEvent,
  ProgressReporter,
  type ReportTransport,
  toServerReport,
  withOutbox,
} from '@/playback/reports';
import type { StreamPlan } from '@/playback/streamPlan';
import type { PlayContext } from './context';

/** Tells the server what plays and how far it is. */
export class TitleReports {
  private reporter: ProgressReporter | null = null;
  private itemId: string | undefined;
  /** The last stop report: the server ends whatever it thinks is playing, so no start may overtake it. */
  private told: Promise<void> = Promise.resolve();
  private presence: { api: ApiClient; end(): void } | null = null;

  constructor(private readonly snapshot: () => PlaySnapshot) {}

  begin(context: PlayContext, item: BaseItemDto, plan: StreamPlan): void {
    this.stay(context.api);
    this.itemId = item.Id;
    this.reporter = new ProgressReporter(
      this.transport(context, item),
      this.snapshot,
      undefined,
      undefined,
      (failure) =>
        // The title alone: the failure itself carries the request with its token.
        console.warn(`[player] progress report failed: ${describeError(failure).title}`),
    );
    this.reporter.start({
      itemId: item.Id ?? '',
      mediaSourceId: plan.mediaSourceId,
      playSessionId: plan.playSessionId,
      playMethod: plan.playMethod,
      canSeek: true,
    });
  }

  tick(event: ProgressEvent): void {
    this.reporter?.tick(event);
  }

  /** Settles when the server has heard of the stop, or can't. */
  end(positionTicks: number): Promise<void> {
    if (this.reporter) this.told = this.reporter.stop({ positionTicks, isPaused: true });
    this.reporter = null;
    return this.told;
  }

  /** Until the server knows where this item was left, it would tell an old position. */
  async settled(itemId: string | undefined, anyItem: boolean): Promise<void> {
    if (anyItem || itemId === this.itemId) await this.told;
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

  private transport({ api, scope }: PlayContext, { RunTimeTicks }: BaseItemDto): ReportTransport {
    const before = this.told;
    const server = withOutbox(
      {
        start: (report) => reportPlaybackStart(api, toServerReport(report)),
        progress: (report) => reportPlaybackProgress(api, toServerReport(report)),
        stopped: ({ itemId, mediaSourceId, playSessionId, positionTicks }) =>
          reportPlaybackStopped(api, {
            ItemId: itemId,
            MediaSourceId: mediaSourceId,
            PlaySessionId: playSessionId,
            PositionTicks: positionTicks,
          }),
      },
      { ...scope, runTimeTicks: RunTimeTicks ?? null },
    );
    return { ...server, start: (report) => before.then(() => server.start(report)) };
  }
}

/** What the server changed by playing the item is asked for again when it next shows. */
export function refreshAfterPlayback(item: BaseItemDto | undefined): void {
  const { session } = useSessionStore.getState();
  if (!session) return;
  const stale = [
    queryKeys.resume(session, 'Video'),
    ...['nextUp', 'episodes', 'seasons', 'children'].map((kind) => [...scopeKey(session), kind]),
    ...(item?.Id ? [queryKeys.item(session, item.Id)] : []),
  ];
  for (const queryKey of stale) void queryClient.invalidateQueries({ queryKey });
}
