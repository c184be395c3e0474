import { Gunzip } from 'fflate';
import { parsed } from '@/basics/guards';
import { wait } from '@/basics/wait';
import { fetchPieces } from '@/platform/fetchPieces';
import { strictUrl, userAgentOf } from './addresses';
import { Decoding } from './decoding';
import { IptvError } from './errors';

// The one way in which lists, guides and answers of providers come in. They may be long, slow, packed or endless.

export const MAX_LIST_BYTES = 400 * 1024 * 1024;
export const MAX_JSON_BYTES = 80 * 1024 * 1024;
const REQUEST_TIMEOUT_MS = 30_000;
/** So much is read at once: little enough for the weak processor of a TV. */
const STEP_BYTES = 32 * 1024;
/** Packed bytes grow: fewer of them go at once. */
const PACKED_BYTES = 4 * 1024;
const JSON_TYPE = 'application/json';
const TICK_MS = 15_000;
/** A transfer on which nothing arrives for a minute is over. */
const IDLE_TICKS = 4;

export type RequestOptions = { userAgent?: string | null; maxBytes: number };

const WORK_MS = 30;

/** For long work: a pause whenever everything else has waited long enough. */
export function createPauses(): () => Promise<void> {
  let since = performance.now();
  return async () => {
    if (performance.now() - since < WORK_MS) return;
    await wait();
    since = performance.now();
  };
}

const isGzip = (piece: Uint8Array): boolean => piece[0] === 0x1f && piece[1] === 0x8b;

/** Ends a request that falls asleep or doesn't end. */
class Watch {
  private readonly abort = new AbortController();
  readonly signal = this.abort.signal;
  /** Why it was ended. */
  failure: IptvError | null = null;
  private idle = 0;
  // Counted in ticks, not by the clock: they stand still while the app does.
  private readonly timer = setInterval(() => {
    if (++this.idle >= IDLE_TICKS) this.stop('network');
  }, TICK_MS);

  private readonly answerDue: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly maxBytes: number,
    answerMs: number | null,
  ) {
    if (answerMs) this.answerDue = setTimeout(() => this.stop('network'), answerMs);
  }

  readonly onBytes = (count: number): void => {
    this.idle = 0;
    clearTimeout(this.answerDue);
    if (count > this.maxBytes) this.stop('tooLarge');
  };
  stop(kind: 'network' | 'tooLarge'): void {
    this.failure ??= new IptvError(kind);
    this.abort.abort();
  }
  end(): void {
    clearInterval(this.timer);
    clearTimeout(this.answerDue);
    this.abort.abort();
  }
}

function failureOf(error: unknown): IptvError {
  const status = /(?:status|HTTP) (\d{3})/i.exec(error instanceof Error ? error.message : '')?.[1];
  return status ? new IptvError('http', Number(status)) : new IptvError('network');
}

async function* received(
  url: string,
  { userAgent, maxBytes }: RequestOptions,
  accept?: string,
): AsyncGenerator<Uint8Array> {
  const name = userAgentOf(userAgent);
  const headers = { ...(name && { 'User-Agent': name }), ...(accept && { Accept: accept }) };
  const watch = new Watch(maxBytes, accept ? REQUEST_TIMEOUT_MS : null);
  const { signal, onBytes } = watch;
  try {
    for await (const piece of fetchPieces(strictUrl(url), { headers, signal, onBytes })) {
      if (watch.failure) break;
      yield piece;
      // What has come may take its time to be read.
      onBytes(0);
    }
  } catch (error) {
    throw watch.failure ?? failureOf(error);
  } finally {
    watch.end();
  }
  if (watch.failure) throw watch.failure;
}

/** The text of some bytes, which may be packed. The limit holds for what they unpack to. */
export async function* textChunks(
  source: AsyncIterable<Uint8Array>,
  { maxBytes = Number.POSITIVE_INFINITY }: { maxBytes?: number } = {},
): AsyncGenerator<string> {
  const decoding = new Decoding();
  let unpacked: Uint8Array[] = [];
  let gunzip: Gunzip | null | undefined;
  let count = 0;
  const pause = createPauses();

  function* texts(): Generator<string> {
    const pieces = unpacked;
    unpacked = [];
    for (const piece of pieces) {
      count += piece.length;
      if (count > maxBytes) throw new Error('too large');
      const text = decoding.push(piece);
      if (text) yield text;
    }
  }

  for await (const piece of source) {
    if (!piece.length) continue;
    if (gunzip === undefined)
      gunzip = isGzip(piece) ? new Gunzip((output) => void unpacked.push(output)) : null;
    const step = gunzip ? PACKED_BYTES : STEP_BYTES;
    for (let at = 0; at < piece.length; at += step) {
      const part = piece.subarray(at, at + step);
      if (gunzip) gunzip.push(part);
      else unpacked.push(part);
      yield* texts();
      await pause();
    }
  }
  gunzip?.push(new Uint8Array(0), true);
  yield* texts();
  const rest = decoding.end();
  if (rest) yield rest;
}

const ATTEMPTS = 8;

/**
 * The whole entries at the beginning of a JSON list. What ends with an entry and reads as a list is one: JSON leaves no
 * second way to read a beginning.
 */
function firstItems(text: string): { items: unknown[]; end: number } | null {
  let at = text.length;
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    at = text.lastIndexOf('},{', at - 1);
    if (at < 0) return null;
    const items = parsed(`${text.slice(0, at + 1)}]`);
    if (Array.isArray(items)) return { items, end: at + 2 };
  }
  return null;
}

/** The entries of a long JSON list, some at a time; any other value as it is. */
async function* jsonItems(texts: AsyncIterable<string>): AsyncGenerator<unknown> {
  let text = '';
  let enough = 0;
  for await (const more of texts) {
    text += more;
    if (text.length < enough) continue;
    const first = firstItems(text);
    if (first) {
      yield first.items;
      text = `[${text.slice(first.end)}`;
    }
    // What doesn't read yet isn't tried again before it is twice as long.
    enough = first ? 0 : text.length * 2;
  }
  const rest = parsed(text);
  if (rest === undefined) throw new IptvError('answer');
  yield rest;
}

export const transport = {
  /** Nothing is asked before the first text is. */
  text: (url: string, options: RequestOptions): AsyncGenerator<string> =>
    textChunks(received(url, options), options),
  async json(url: string, options: RequestOptions): Promise<unknown> {
    let text = '';
    for await (const more of textChunks(received(url, options, JSON_TYPE), options)) text += more;
    const value = parsed(text);
    if (value === undefined) throw new IptvError('answer');
    return value;
  },
  /** The entries of a list, some at a time; any other answer as it is. */
  items: (url: string, options: RequestOptions): AsyncGenerator<unknown> =>
    jsonItems(textChunks(received(url, options, JSON_TYPE), options)),
};
