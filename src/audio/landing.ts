import type { MusicStatus } from '@/platform/music';
import { type DeckLog, tenth } from './deckLog';

const START_TOLERANCE_S = 0.5;
/** While a song loads, a place this far from its start is still that of the song before it. */
const STALE_S = 3;

type Way = { token: number; plays: boolean; isSent: boolean };

/**
 * The way of a player to the place at which its new song begins. Until it stands there, its own time would pass for the
 * place that was listened to. All places are seconds of the stream.
 */
export class Landing {
  /** The new song hasn't been seen loaded yet: a status may still tell of the old one. */
  private isLoading = false;
  /** Where the player was told to begin. */
  private start = 0;
  private place = 0;
  private way: Way | null = null;

  constructor(
    private readonly log: DeckLog,
    private readonly seekTo: (place: number) => Promise<unknown>,
    private readonly play: () => void,
  ) {}

  /** False when the song begins where players begin by themselves. */
  begin(token: number, place: number, plays: boolean): boolean {
    this.isLoading = true;
    this.start = place;
    this.place = place;
    this.way = place > START_TOLERANCE_S ? { token, plays, isSent: false } : null;
    return this.way !== null;
  }
  cancel(): void {
    this.isLoading = false;
    this.way = null;
  }

  get isLoaded(): boolean {
    return !this.isLoading;
  }
  get isUnderWay(): boolean {
    return this.way !== null;
  }
  /** It will play once it is there. */
  get plays(): boolean {
    return this.way?.plays ?? false;
  }
  set plays(plays: boolean) {
    if (this.way) this.way.plays = plays;
  }

  /** To another place than it was sent to. */
  turnTo(place: number): void {
    const { way } = this;
    this.place = place;
    if (way?.isSent) this.land(way);
  }

  isOfOldSong({ index, time, finished }: MusicStatus): boolean {
    const isFar = [0, this.start, this.place].every((place) => Math.abs(time - place) > STALE_S);
    return this.isLoading && (finished || index !== 0 || isFar);
  }

  see({ loaded, time }: MusicStatus): void {
    const { way } = this;
    if (way && !way.isSent && loaded) this.land(way, time);
    if (loaded && !this.way) this.isLoading = false;
  }

  private land(way: Way, time?: number): void {
    const { place } = this;
    const { token } = way;
    way.isSent = true;
    const arrive = () => {
      this.log.note('start-seek-done', { token, stale: this.way !== way, play: way.plays });
      if (this.way !== way || this.place !== place) return;
      this.cancel();
      if (way.plays) this.play();
    };
    // Most players have begun there, as they were told.
    if (time !== undefined && Math.abs(time - place) <= START_TOLERANCE_S) {
      arrive();
      return;
    }
    this.log.note('start-seek', { token, to: tenth(place) });
    this.seekTo(place).then(arrive, arrive);
  }
}
