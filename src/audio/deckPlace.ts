/** Statuses come twice a second: a position is never carried on for longer than this. */
const MOST_AHEAD_S = 1;

/** Where a deck's song stands: as its player told it last, and carried on from there while it sounds. */
export class DeckPlace {
  position = 0;
  /** 0 when the player doesn't know it. */
  duration = 0;
  rate = 1;
  private toldAt = 0;
  private sounds = false;

  /** Another song. */
  begin(position: number): void {
    this.standAt(position);
    this.duration = 0;
  }
  standAt(position: number): void {
    this.position = position;
    this.toldAt = performance.now();
  }
  /** Whether it goes on from there. */
  move(sounds: boolean): void {
    this.sounds = sounds;
  }

  get live(): number {
    if (!this.sounds) return this.position;
    const since = ((performance.now() - this.toldAt) / 1000) * this.rate;
    return this.position + Math.min(MOST_AHEAD_S, Math.max(0, since));
  }
}
