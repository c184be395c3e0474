import { itemsByIds } from '@/api/syncPlay';
import type { AudioControls } from '@/audio/controls';
import { isLongFormList } from '@/audio/longForm';
import { type AudioQueue, upcomingEntry } from '@/audio/queue';
import { type SlimItem, slimItem } from '@/audio/slimItem';
import { audioState } from '@/audio/store';
import { openOver } from '@/navigation/goTo';
import { queueGate } from '@/playback/groupGates';
import { hand } from '@/playback/player';
import { playerState } from '@/playback/store';
import type { SyncPlayQueueTarget } from '@/together/serverGroups';
import type { Account } from './newQueue';
import { showTitle } from './shownGroup';

const QUEUE_LOCK = 'The group plays the queue. Use Next, Previous or the queue rows.';

const RUNS_OUT_S = 1.5;

function showSong({ entries, index }: Pick<AudioQueue, 'entries' | 'index'>): void {
  const { item } = entries[index] ?? {};
  if (item) showTitle(item);
}

/** A group's list in the music player. Its entries keep the keys that the server gave them. */
export class GroupMusic {
  private forgetTracks: () => void;

  constructor(
    private readonly account: Account,
    readonly session: AudioControls,
    reached: (key: string) => void,
  ) {
    this.forgetTracks = session.onTrackChange(reached);
    queueGate.set(QUEUE_LOCK);
  }

  plays({ playlistItemId }: SyncPlayQueueTarget): boolean {
    return this.session.direct.track === playlistItemId;
  }

  /** The song before it is about to end, and this one follows without a gap. */
  comesTo({ playlistItemId }: SyncPlayQueueTarget): boolean {
    const { playing, duration } = playerState();
    const isNext = upcomingEntry(audioState().queue)?.key === playlistItemId;
    return isNext && playing && duration - this.session.direct.position < RUNS_OUT_S;
  }

  /** The list as the group has it now. Of what is loaded nothing is asked for again. */
  private async queueOf(target: SyncPlayQueueTarget): Promise<AudioQueue> {
    const { api, userId } = this.account;
    const known = new Map<string, SlimItem>(audioState().queue.entries.map(({ item }) => [item.Id, item]));
    const missing = target.entries.map(({ itemId }) => itemId).filter((id) => !known.has(id));
    const found = missing.length ? await itemsByIds(api, userId, missing) : [];
    for (const item of found.map(slimItem)) known.set(item.Id, item);
    const entries = target.entries.flatMap(({ itemId, playlistItemId: key }) => {
      const item = known.get(itemId);
      return item ? { key, item, user: false } : [];
    });
    if (entries.length < target.entries.length)
      throw new Error('Some items of the group queue are not on this server.');
    const { entryIndex: index, shuffle, repeat } = target;
    return { entries, index, original: entries.map(({ key }) => key), shuffle, repeat, source: null };
  }

  /** The song plays on while the list around it changes. */
  async update(target: SyncPlayQueueTarget, isCurrent: () => boolean): Promise<void> {
    const queue = await this.queueOf(target);
    if (!isCurrent()) return;
    showSong(queue);
    if (this.plays(target)) this.session.updateShared(queue, audioState().longForm);
  }

  async load(target: SyncPlayQueueTarget, seconds: number, isCurrent: () => boolean): Promise<void> {
    const queue = await this.queueOf(target);
    if (!isCurrent()) return;
    showSong(queue);
    const items = queue.entries.map((entry) => entry.item);
    const shared = { queue, longForm: isLongFormList(items, null), addressOf: () => null, reports: true };
    hand('audio', () => this.session.loadShared(shared, { seconds, autoplay: false }));
    openOver('now-playing');
  }

  /** To another entry of the list that is loaded; false when it isn't that list. */
  move({ entries, entryIndex, playlistItemId }: SyncPlayQueueTarget, seconds: number): boolean {
    const loaded = audioState().queue.entries;
    const isSame =
      loaded.length === entries.length && loaded.every(({ key }, at) => key === entries[at]?.playlistItemId);
    if (isSame) {
      showSong({ entries: loaded, index: entryIndex });
      void this.session.moveShared(playlistItemId, seconds);
    }
    return isSame;
  }

  /** The music plays on as this device's own. */
  leave(): void {
    this.forgetTracks();
    queueGate.set(null);
    this.session.leaveShared();
  }
}
