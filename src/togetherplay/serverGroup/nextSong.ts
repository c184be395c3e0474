import { ticksToSeconds } from '@/api/ticks';
import { audioState } from '@/audio/store';
import { playerState } from '@/playback/store';
import type { Anchor } from '@/together/timeline';
import type { PlayerPort } from '../playerPort';
import type { Standing } from './standing';

/** A song that begins while the group is so near to the end of the last one has followed it by itself. */
const NEAR_END_S = 2;
/** So long a song that has begun by itself waits for the group to begin it, too. */
const RUNS_ON_MS = 1000;
/** Until one was seen, a group's start is taken to need so many ways to the server and back, and a moment for each player. */
const WAYS = 5;
const MOMENT_MS = 100;
const LONGEST_NOTICE_MS = 1000;

/**
 * Takes a group from song to song. Each music player goes on by itself; the group is asked a moment before, so that its
 * timeline goes on at the same time and nobody hears a gap.
 */
export class NextSong {
  private noticeMs: number | null = null;
  private asked: { behind: string; at: number } | null = null;
  /** Since when a song plays that the group hasn't begun. */
  private aheadSince: number | null = null;
  /** Somebody in the group loads each song for long. */
  private isSlow = false;

  constructor(
    private readonly at: Standing,
    private readonly port: () => PlayerPort | null,
    private readonly next: () => Promise<void>,
  ) {}

  /** The group's timeline runs from there. */
  plays(anchor: Anchor): void {
    this.learnNotice(anchor);
    const { target, isPicker, place } = this.at;
    if (!target || !isPicker || playerState().now?.kind !== 'audio') return;
    const left = lengthOf(target.playlistItemId) - (place.reached() ?? 0);
    const isLast = target.entryIndex + 1 === target.entries.length && target.repeat === 'off';
    if (left < NEAR_END_S || isLast || target.repeat === 'one') return;
    this.at.later((left - NEAR_END_S) * 1000, () => this.comesToEnd(anchor));
  }

  private comesToEnd(anchor: Anchor): void {
    const { place, target } = this.at;
    const goesOn = () => place.follower.current === anchor && this.port()?.isPlaying() === true;
    if (!goesOn()) return;
    const left = (playerState().duration - (this.port()?.position() ?? 0)) * 1000;
    const notice = this.noticeMs ?? WAYS * (place.clock.estimate?.rtt ?? 0) + MOMENT_MS;
    this.at.later(left - Math.min(LONGEST_NOTICE_MS, notice), () => {
      if (target && goesOn()) this.ask(target.playlistItemId);
    });
  }

  private learnNotice({ hostTime }: Anchor): void {
    const { place, time } = this.at;
    const { asked, aheadSince } = this;
    this.asked = null;
    this.aheadSince = null;
    const starts = time.now() + hostTime - (place.clock.now() ?? hostTime);
    if (aheadSince !== null) this.isSlow = starts - aheadSince > RUNS_ON_MS;
    if (asked && starts - asked.at < LONGEST_NOTICE_MS) this.noticeMs = starts - asked.at;
  }

  private ask(behind: string): void {
    if (this.asked?.behind === behind) return;
    this.asked = { behind, at: this.at.time.now() };
    this.next().catch(() => {
      this.asked = null;
      this.port()?.play();
    });
  }

  /** The music player has begun with an entry: did it go on by itself? */
  reached(key: string): void {
    const { target } = this.at;
    if (!target || !this.port()) return;
    const { entries, entryIndex, repeat, playlistItemId } = target;
    const isNext = entries[entryIndex + 1]?.playlistItemId === key;
    const isFirst =
      repeat === 'all' && entryIndex === entries.length - 1 && entries[0]?.playlistItemId === key;
    const isAgain = repeat === 'one' && playlistItemId === key;
    const isAhead = isNext || ((isFirst || isAgain) && this.isNearEnd(playlistItemId));
    if (isAhead || playlistItemId === key) this.begin(key);
    if (isAhead) this.at.bringNext(() => this.ask(playlistItemId));
  }

  private begin(key: string): void {
    const { place, time } = this.at;
    const { current, currentTrack } = place.follower;
    const isBegun = !!current?.playing && currentTrack === key;
    if (!isBegun) this.aheadSince = time.now();
    // Or its first notes would be heard twice. Not yet, though: the player is still busy with going on.
    if (!isBegun && this.isSlow) this.at.later(0, () => this.port()?.pause());
    else place.runOn(RUNS_ON_MS);
  }

  private isNearEnd(key: string): boolean {
    const length = lengthOf(key);
    return length > 0 && (this.at.place.reached() ?? 0) > length - NEAR_END_S;
  }
}

/** Of an entry, in seconds; 0 when nobody knows. */
function lengthOf(key: string): number {
  const entry = audioState().queue.entries.find((it) => it.key === key);
  return ticksToSeconds(entry?.item.RunTimeTicks);
}
