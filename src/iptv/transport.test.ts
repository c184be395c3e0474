import { gzipSync } from 'fflate';
import { afterEach, expect, test, vi } from 'vitest';
import type { PiecesRequest } from '@/platform/fetchPieces';
import { strictUrl } from './addresses';
import { iptvErrorText } from './errors';
import { transport } from './transport';

/** What comes from the provider. */
let answer: (request: PiecesRequest) => AsyncIterable<Uint8Array>;
vi.mock('@/platform/fetchPieces', () => ({
  fetchPieces: (_url: string, request: PiecesRequest) => answer(request),
}));
afterEach(() => vi.useRealTimers());

const bytes = (text: string) => new TextEncoder().encode(text);
async function* inPieces(data: Uint8Array, size: number) {
  for (let at = 0; at < data.length; at += size) yield data.subarray(at, at + size);
}
const read = async (maxBytes = 1e9) => {
  let text = '';
  for await (const more of transport.text('', { maxBytes })) text += more;
  return text;
};
const failure = (work: Promise<unknown>) => work.then(() => 'no failure', iptvErrorText);
const TOO_LARGE = 'The list is too large for this device.';
const NO_PROVIDER = 'Cannot reach the provider. Check the address and the connection.';

test('texts come out whole, packed or not, wherever they were cut', async () => {
  const text = 'Télé — قناة 📺\n'.repeat(9000);
  for (const data of [bytes(text), gzipSync(bytes(text))]) {
    answer = () => inPieces(data, 1013);
    expect(await read()).toBe(text);
    expect(await failure(read(bytes(text).length - 1))).toBe(TOO_LARGE);
  }
  const broken = gzipSync(bytes(text)).fill(7, 100, 300);
  answer = () => inPieces(broken, 1013);
  expect(await failure(read())).toBe(NO_PROVIDER);
});

test('what isn’t UTF-8 is read as old Windows machines write it, also where both are mixed', async () => {
  const windows = (text: string) => Buffer.from(text.replaceAll('€', '\x80'), 'latin1');
  const line = 'Télé — قناة 📺\n';
  answer = () => inPieces(Buffer.concat([windows('Télé 5 €\n'), bytes(line), windows('Ñandú')]), 7);
  expect(await read()).toBe(`Télé 5 €\n${line}Ñandú`);
});

test('an answer that never ends is ended when it is too long, and one that falls asleep after a minute', async () => {
  let signal: AbortSignal | undefined;
  answer = async function* (request) {
    signal = request.signal;
    for (let count = 1; !request.signal.aborted; count++) {
      request.onBytes(count * 1000);
      yield new Uint8Array(1000).fill(120);
    }
  };
  expect(await failure(read(5_000_000))).toBe(TOO_LARGE);
  expect(signal?.aborted).toBe(true);

  vi.useFakeTimers();
  answer = async function* (request) {
    request.onBytes(9);
    yield bytes('#EXTM3U\n\n');
    await new Promise((_, reject) => {
      request.signal.addEventListener('abort', () => reject(new Error('stopped')));
    });
  };
  const asleep = failure(read());
  await vi.advanceTimersByTimeAsync(45_000);
  expect(await Promise.race([asleep, 'still waiting'])).toBe('still waiting');
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await asleep).toBe(NO_PROVIDER);
});

test('answers are JSON, or a failure with its reason', async () => {
  const items = Array.from({ length: 5000 }, (_, id) => ({
    id,
    name: `a},{b "${id}"`,
    tags: [{ x: 1 }, { x: 2 }],
  }));
  answer = () => inPieces(bytes(JSON.stringify(items)), 30_000);
  const found: unknown[] = [];
  let pieces = 0;
  for await (const piece of transport.items('', { maxBytes: 1e9 })) {
    pieces++;
    found.push(...(piece as unknown[]));
  }
  expect(found).toEqual(items);
  expect(pieces).toBeGreaterThan(3);
  expect(await transport.json('', { maxBytes: 1e9 })).toEqual(items);

  answer = () => inPieces(bytes('<html>'), 3);
  expect(await failure(transport.json('', { maxBytes: 1e9 }))).toBe(
    'The provider sent an answer the app cannot read.',
  );
});

test('an address is written so that every device takes it', () => {
  expect(strictUrl('http://[::1]:80/tv list|é.m3u?a=%20%&b={1}')).toBe(
    'http://[::1]:80/tv%20list%7C%C3%A9.m3u?a=%20%25&b=%7B1%7D',
  );
});

test('a user agent that could begin another header is not sent', async () => {
  const sent: object[] = [];
  answer = ({ headers }) => {
    sent.push(headers);
    return inPieces(bytes('1'), 1);
  };
  for (const userAgent of ['Box/1 ', 'Box\r\nCookie: x', 'Bóx', 'x'.repeat(257), null])
    await transport.json('', { userAgent, maxBytes: 9 });
  const accept = { Accept: 'application/json' };
  expect(sent).toEqual([{ 'User-Agent': 'Box/1', ...accept }, accept, accept, accept, accept]);
});
