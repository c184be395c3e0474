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
  reportAccount,
  toServerReport,
  withOutbox,
} from '@/playback/reports';
import type { StreamPlan } from '@/playback/streamPlan';
import type { PlayContext } from './context';

/** One stay on a title. `untold`: it was left before it played, and before the server could hear of it. */
type Visit = { itemId: string | undefined; played: boolean; left: boolean; untold: boolean };

/** Tells the server what plays and how far it is. */
export class TitleReports {
  private reporter: ProgressReporter | null = null;
  private visit: Visit | null = null;
  /** The last stop report: the server ends whatever it thinks is playing, so no start may overtake it. */
  private told: Promise<void> = Promise.resolve();
  private presence: { api: ApiClient; end(): void } | null = null;

  constructor(private readonly snapshot: () => PlaySnapshot) {}

  begin(context: PlayContext, item: BaseItemDto, plan: StreamPlan): void {
    this.stay(context.api);
    this.visit = { itemId: item.Id, played: false, left: false, untold: false };
    this.reporter = new ProgressReporter(
      this.transport(context, item, this.visit),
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
    if (event === 'Unpause' && this.visit) this.visit.played = true;
    this.reporter?.tick(event);
  }

  /** Settles when the server has heard of the stop, or can't. */
  end(positionTicks: number): Promise<void> {
    if (this.visit) this.visit.left = true;
    if (this.reporter) this.told = this.reporter.stop({ positionTicks, isPaused: true });
    this.reporter = null;
    return this.told;
  }

  /** Until the server knows where this item was left, it would tell an old position. */
  async settled(itemId: string | undefined, anyItem: boolean): Promise<void> {
    if (anyItem || itemId === this.visit?.itemId) await this.told;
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
      reportAccount(scope, item),
    );
    return {
      async start(report) {
        await before;
        // To hear of it would only cost the title its played mark.
        visit.untold = visit.left && !visit.played;
        if (!visit.untold) await server.start(report);
      },
      async progress(report, event) {
        if (!visit.untold) await server.progress(report, event);
      },
      async stopped(report) {
        if (!visit.untold) await server.stopped(report);
      },
    };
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
