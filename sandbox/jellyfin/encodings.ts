const LIFE = 60_000;

type Piece = { end: number; isFirst: boolean };

/** The transcodes that run. The same play session is the same transcode, whatever else is asked. */
export class Encodings {
  #all = new Map<string, { query: string; at: number; pieces: Map<number, Piece> }>();

  constructor(readonly now: () => number) {}

  reset() {
    this.#all.clear();
  }

  /** Starts a transcode, or gives the settings of the one that runs under this id. */
  start(playSessionId: string | undefined, query: string): string {
    if (!playSessionId) return query;
    const known = this.#all.get(playSessionId);
    if (known && this.now() - known.at < LIFE) {
      known.at = this.now();
      return known.query;
    }
    this.#all.set(playSessionId, { query, at: this.now(), pieces: new Map() });
    return query;
  }

  /** Whether the encoder starts with this piece, or comes to it from the one before. */
  startsWith(playSessionId: string | undefined, start: number, end: number): boolean {
    const pieces = this.#all.get(playSessionId ?? '')?.pieces;
    if (!pieces) return false;
    const isFirst = pieces.get(start)?.isFirst ?? ![...pieces.values()].some((piece) => piece.end === start);
    pieces.set(start, { end, isFirst });
    return isFirst;
  }

  touch(playSessionId: string | null | undefined) {
    const known = this.#all.get(playSessionId ?? '');
    if (known) known.at = this.now();
  }

  stop(playSessionId: string | null | undefined) {
    this.#all.delete(playSessionId ?? '');
  }

  running(): string[] {
    return [...this.#all].filter(([, encoding]) => this.now() - encoding.at < LIFE).map(([id]) => id);
  }
}
