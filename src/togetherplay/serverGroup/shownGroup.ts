import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isAudioItem } from '@/api/itemTypes';
import { getGroup } from '@/api/syncPlay';
import { createGate } from '@/net/gates';
import { groupView } from '@/together/serverGroups';
import { setSyncPlayView, setTogether, togetherState } from '@/together/store';
import type { Standing } from './standing';

/** While the group waits. */
const LOOK_EVERY_MS = 5000;

/** The title that shows as the group's. */
export function showTitle(item: BaseItemDto): void {
  const kind = isAudioItem(item) ? 'audio' : 'video';
  const name = kind === 'audio' ? item.Album || item.Name || 'Music' : item.Name || 'Video';
  setTogether({ kind, item: { id: item.Id ?? '', name, type: item.Type ?? 'Video' } });
}

/** The group has no title, though this device may still show the last one. */
export const isGroupIdle = (): boolean => togetherState().syncplay.group?.state === 'Idle';

/** What screens show of the group: who is there, and what it does. The server doesn't tell of every change. */
export class ShownGroup {
  private readonly looks = createGate();
  private readonly waits = createGate();

  constructor(private readonly at: Standing) {}

  /** By the server's own name for it. */
  showState(state: string): void {
    const { group } = togetherState().syncplay;
    if (group) setSyncPlayView({ group: { ...group, state } });
    this.showWaiting(state === 'Waiting');
  }

  showStopped(): void {
    this.showState('Idle');
    setTogether({ item: null });
  }

  async refresh(): Promise<void> {
    const look = this.looks.begin();
    const info = await getGroup(this.at.line.api, this.at.groupId).catch(() => null);
    const group = info && groupView(info);
    if (this.at.isOver || !this.looks.current(look)) return;
    if (group) setSyncPlayView({ group });
    this.showWaiting(group ? group.state === 'Waiting' : togetherState().waiting);
  }

  /** Nobody is told when a wait comes to nothing. */
  private showWaiting(waiting: boolean): void {
    setTogether({ waiting });
    const wait = this.waits.begin();
    if (waiting) this.at.later(LOOK_EVERY_MS, () => this.waits.current(wait) && void this.refresh());
  }
}
