import { askGroup } from '@/api/syncPlay';
import { secondsToTicks } from '@/api/ticks';
import { togetherState } from '@/together/store';
import type { Standing } from './standing';

const LOOK_AGAIN_MS = 2000;

/** What the group hears of this device's player. It waits without limit for whoever doesn't speak up. */
export class GroupReports {
  /** The others go on without this device. */
  private isIgnored = false;

  constructor(
    private readonly at: Standing,
    private readonly position: () => number,
    private readonly refresh: () => void,
  ) {}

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

  ignore(isIgnored: boolean): void {
    if (isIgnored === this.isIgnored) return;
    this.isIgnored = isIgnored;
    askGroup(this.at.line.api, 'SetIgnoreWait', { IgnoreWait: isIgnored }).catch(() => {});
  }

  private tell(what: 'Buffering' | 'Ready'): void {
    const { target, place, line } = this.at;
    if (!target) return;
    askGroup(line.api, what, {
      When: place.clock.iso(),
      PositionTicks: secondsToTicks(this.position()),
      // Whoever says that he plays isn't told when the others go on.
      IsPlaying: false,
      PlaylistItemId: target.playlistItemId,
    }).catch(() => {});
  }
}
