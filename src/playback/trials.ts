import { judge, type Trouble, type Verdict } from './judge';
import { GOES_ON_WITHIN_MS } from './keepGoing';

/** What has moved on for so long plays well: what broke before is forgotten. */
const PLAYS_WELL_S = 30;
const PLAYS_S = 1;
/** Who sees nothing move for longer wants to hear why. A player, too, may take its time before it gives up. */
const SILENT_MS = 8000;

/** What a player remembers of titles that break. */
export class Trials {
  /** The title has played, or takes the place of one that did. */
  private wasWell = false;
  /** How often it was asked for again since it last played well. */
  private tries = 0;
  private passedOver = 0;
  private title: string | undefined;
  private from: number | null = null;
  /** When it broke first since it last played well, in ms since 1970. */
  private brokeAt = 0;

  /** Somebody wants to see or hear a title, or wants it once more. */
  begin(): void {
    this.tries = 0;
    this.passedOver = 0;
    this.brokeAt = 0;
  }
  /** The player is empty. */
  end(): void {
    this.wasWell = false;
  }

  /** Another stream comes, with places of its own. */
  rest(): void {
    this.from = null;
  }
  /** A stream is at this place, in seconds. Tells whether it has moved on since it came. */
  at(position: number): boolean {
    this.from ??= position;
    const moved = Math.abs(position - this.from);
    if (moved < PLAYS_S) return false;
    this.wasWell = true;
    this.passedOver = 0;
    if (moved >= PLAYS_WELL_S) {
      this.tries = 0;
      this.brokeAt = 0;
    }
    return true;
  }

  broke(title: string | undefined): void {
    if (title !== this.title) {
      this.title = title;
      this.tries = 0;
      this.brokeAt = 0;
    }
    this.rest();
    this.brokeAt ||= Date.now();
  }
  /** Whoever waits for it may still be there. */
  get isFresh(): boolean {
    return Date.now() - this.brokeAt < GOES_ON_WITHIN_MS;
  }

  /** The title comes again before anybody asks why it stands still. */
  isSoon(verdict: Verdict): boolean {
    return verdict.does === 'again' && Date.now() + verdict.afterMs - this.brokeAt < SILENT_MS;
  }

  /** `mayPass`: the next title is as good. */
  decide(trouble: Pick<Trouble, 'cause' | 'answers'> & { mayPass: boolean }): Verdict {
    const { wasWell, tries, passedOver } = this;
    const verdict = judge({ ...trouble, wasWell, tries, passedOver: trouble.mayPass ? passedOver : null });
    if (verdict.does === 'again') this.tries = verdict.tries;
    if (verdict.does === 'next') this.passedOver++;
    if (verdict.does === 'next' || verdict.does === 'stop') this.wasWell = false;
    return verdict;
  }
}
