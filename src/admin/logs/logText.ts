import type { StoredAnswer } from '@/platform/fetchPieces';

const CHUNK_BYTES = 262_144;
const LINE_END = 10;

export type LogLine = { at: number; text: string };

/**
 * The lines of a long log, which stays where it is stored: here stands no more than where each line begins, and what is
 * asked for is read. A line is a whole number of letters, so none is ever cut.
 */
export class LogText {
  /** Where each line begins; behind the last one, where the next will. */
  #starts = new Uint32Array(4096);
  lines = 0;
  /** How much of it is known. */
  bytes = 0;

  constructor(public stored: StoredAnswer) {}

  /** All that is stored is known. */
  get isAtEnd(): boolean {
    return this.bytes >= this.stored.size;
  }

  get isWhole(): boolean {
    return this.isAtEnd && !this.stored.isCut;
  }

  /** The same file, brought once more because its end was missing. */
  goOnWith(again: StoredAnswer): void {
    const isLonger = again.size >= this.stored.size;
    (isLonger ? this.stored : again).close();
    if (isLonger) this.stored = again;
  }

  #endLine(at: number): void {
    this.lines += 1;
    if (this.lines === this.#starts.length) {
      const longer = new Uint32Array(this.lines * 2);
      longer.set(this.#starts);
      this.#starts = longer;
    }
    this.#starts[this.lines] = at;
  }

  #startOf(line: number): number {
    return this.#starts[line] ?? 0;
  }

  /** Gets to know the next part. */
  async extend(): Promise<void> {
    const first = this.bytes;
    const chunk = await this.stored.read(first, CHUNK_BYTES);
    for (let at = chunk.indexOf(LINE_END); at >= 0; at = chunk.indexOf(LINE_END, at + 1))
      this.#endLine(first + at + 1);
    // A file that ends too soon has no more to give.
    this.bytes = chunk.length ? first + chunk.length : this.stored.size;
    if (this.isWhole && this.#startOf(this.lines) < this.bytes) this.#endLine(this.bytes);
  }

  async read(from: number, to: number): Promise<string[]> {
    const start = this.#startOf(from);
    const bytes = await this.stored.read(start, this.#startOf(to) - start);
    const texts = new TextDecoder().decode(bytes).split(/\r?\n/);
    return texts.slice(0, to - from);
  }

  /** The line behind so many bytes from the beginning of this one, or the last known. */
  #lineAfter(from: number, bytes: number): number {
    let to = from + 1;
    while (to < this.lines && this.#startOf(to) - this.#startOf(from) < bytes) to += 1;
    return Math.min(to, this.lines);
  }

  /** Looks through about so many bytes from a line on; `next` is the first line that is still to be looked at. */
  async search(
    pattern: RegExp,
    from: number,
    bytes: number,
    most: number,
  ): Promise<{ found: LogLine[]; next: number }> {
    const next = this.#lineAfter(from, bytes);
    const start = this.#startOf(from);
    const text = new TextDecoder().decode(await this.stored.read(start, this.#startOf(next) - start));
    const found: LogLine[] = [];
    let line = from;
    let lineStart = 0;
    pattern.lastIndex = 0;
    for (let hit = pattern.exec(text); hit && found.length < most; hit = pattern.exec(text)) {
      for (
        let end = text.indexOf('\n', lineStart);
        end >= 0 && end < hit.index;
        end = text.indexOf('\n', lineStart)
      ) {
        line += 1;
        lineStart = end + 1;
      }
      const end = text.indexOf('\n', hit.index);
      found.push({ at: line, text: text.slice(lineStart, end < 0 ? undefined : end).replace(/\r$/, '') });
      if (end < 0) break;
      pattern.lastIndex = end + 1;
    }
    return { found, next };
  }
}
