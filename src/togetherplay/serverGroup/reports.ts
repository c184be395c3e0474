import { askGroup } from '@/api/syncPlay';
import { secondsToTicks } from '@/api/ticks';
import { isNetworkError } from '@/net/reachability';
import { togetherState } from '@/together/store';
import type { InTurn, Standing } from './standing';

const LOOK_AGAIN_MS = 2000;
const TRY_AGAIN_MS = 2000;

/** What the group hears of this device's player. It waits without limit for whoever doesn't speak up. */
export class GroupReports {
  private readonly inTurn: InTurn;
  /** Counts the reports: what is old before it could be sent is left out. */
  private newest = 0;
  /** The others go on without this device. */
  private isIgnored = false;

  constructor(
    private readonly at: Standing,
    private readonly position: () => number,
    private readonly refresh: () => void,
  ) {
    this.inTurn = at.lane();
  }

  buffering(): void {
    // It would stop the others all the same.
    if (this.isIgnored) return;
    this.at.place.waitForGroup('loading');
    this.tell('Buffering');
  }

  ready(): void {
    this.at.place.waitForGroup('ready');
    this.tell('Ready');
    this.at.later(LOOK_AGAIN_MS, () => {
      if (togetherState().waiting) this.refresh();
    });
  }

  async ignore(isIgnored: boolean): Promise<void> {
    if (isIgnored === this.isIgnored) return;
    this.isIgnored = isIgnored;
    const { api } = this.at.line;
    await this.inTurn(() => askGroup(api, 'SetIgnoreWait', { IgnoreWait: isIgnored })).catch(() => {});
  }

  /** Who has joined again is waited for, whatever was agreed before. */
  joinedAgain(): void {
    if (!this.isIgnored) return;
    this.isIgnored = false;
    void this.ignore(true);
  }

  private tell(what: 'Buffering' | 'Ready'): void {
    const report = ++this.newest;
    const isNewest = () => report === this.newest;
    this.inTurn(async () => {
      const { target, place, line } = this.at;
      if (!target || !isNewest()) return;
      await askGroup(line.api, what, {
        When: place.clock.iso(),
        PositionTicks: secondsToTicks(this.position()),
        // Whoever says that he plays isn't told when the others go on.
        IsPlaying: false,
        PlaylistItemId: target.playlistItemId,
      });
    }).catch((failure) => {
      if (!isNetworkError(failure)) return;
      this.at.later(TRY_AGAIN_MS, () => {
        if (isNewest()) this.tell(what);
      });
    });
  }
}
