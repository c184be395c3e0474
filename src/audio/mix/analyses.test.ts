import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/accounts/stores';
import { RATE, song } from '../../../tests/unit/testSongs';
import { AutomixAnalyses, type AutomixSource } from './analyses';
import { cacheGet, cachePut, EMPTY_CACHE, readCache } from './pieces';
import { Slicer } from './slicer';
import { readWav } from './wav';

/** As the server streams it: with a size that is a guess, and an extra chunk of odd length. */
function wav(samples: Float32Array, { channels = 1, bits = 16 } = {}): Uint8Array<ArrayBuffer> {
  const head = 54;
  const bytes = new Uint8Array(head + samples.length * channels * 2);
  const view = new DataView(bytes.buffer);
  const text = (at: number, value: string) => bytes.set(new TextEncoder().encode(value), at);
  text(0, 'RIFF');
  text(8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, channels, true);
  view.setUint32(24, RATE, true);
  view.setUint16(34, bits, true);
  text(36, 'LIST');
  view.setUint32(40, 1, true);
  text(46, 'data');
  view.setUint32(50, 0xffffffff, true);
  samples.forEach((value, i) => {
    for (let channel = 0; channel < channels; channel++)
      view.setInt16(head + (i * channels + channel) * 2, value * 32_767, true);
  });
  return bytes;
}

test('streamed WAV files and bare samples are read, mixed down to one channel; other kinds are refused', async () => {
  const sound = Float32Array.from({ length: 50 }, (_, i) => Math.sin(i));
  const read = (bytes: Uint8Array) => readWav(bytes, new Slicer({ pause: async () => {} }));
  const bare = wav(sound).subarray(54);
  for (const bytes of [wav(sound), wav(sound, { channels: 2 }), bare]) {
    const { samples, sampleRate } = (await read(bytes)) ?? {};
    expect([samples?.length, sampleRate]).toEqual([50, RATE]);
    expect(samples?.[7]).toBeCloseTo(Math.sin(7), 3);
  }
  expect(await read(wav(sound, { bits: 24 }))).toBeNull();
  expect(await read(new Uint8Array(0))).toBeNull();
});

const asked: string[] = [];
const stop = vi.fn(async () => {});
const source: AutomixSource = {
  account: 'den:ann',
  url: (itemId, start, session) => `http://den/${itemId}?start=${start}&session=${session.length}`,
  stop,
};
const a = { itemId: 'a', duration: 100 };
const b = { itemId: 'b', duration: 30 };
let answer = async (): Promise<Response> => new Response(wav(song({ bpm: 120, first: 0, seconds: 9 })));

/** Settles when as many parts more are known. */
const known = (analyses: AutomixAnalyses, parts: number) =>
  new Promise<void>((resolve) => {
    analyses.onChange(() => --parts || resolve());
  });

beforeEach(() => {
  asked.length = 0;
  storage.clearAll();
  vi.stubGlobal('fetch', (url: string) => {
    asked.push(url);
    return answer();
  });
});
afterEach(() => void vi.unstubAllGlobals());

test('the end of one song and the beginning of the next are fetched once, and known after a restart', async () => {
  const analyses = new AutomixAnalyses();
  const both = known(analyses, 2);
  analyses.want(source, a, b);
  await both;
  const urls = ['http://den/a?start=55&session=32', 'http://den/b?start=0&session=32'];
  expect(asked).toEqual(urls);
  expect(stop).toHaveBeenCalledOnce();

  const later = new AutomixAnalyses();
  later.want(source, a, b);
  expect(later.beats('den:ann', 'a')?.outro?.from).toBe(55);
  expect(later.beats('den:ann', 'b')).toEqual({ intro: expect.objectContaining({ from: 0, to: 9 }) });
  expect(later.beats('den:bob', 'b')).toBeNull();
  expect(asked).toEqual(urls);
});

test('what fails is not asked for again; what comes after a change of account is forgotten', async () => {
  const analyses = new AutomixAnalyses();
  const whole = answer;
  answer = async () => new Response('<html>', { headers: { 'Content-Type': 'text/html' } });
  analyses.want(source, null, a);
  await vi.waitFor(() => expect(asked.length).toBe(1));
  await new Promise((resolve) => setTimeout(resolve, 5));
  analyses.want(source, null, a);

  let arrive = () => {};
  answer = () => new Promise((resolve) => (arrive = () => void whole().then(resolve)));
  analyses.want(source, null, b);
  await vi.waitFor(() => expect(asked.length).toBe(2));
  analyses.reset();
  answer = whole;
  arrive();
  const next = known(analyses, 1);
  analyses.want(source, a, null);
  await next;
  expect(analyses.beats('den:ann', 'b')).toBeNull();
  expect(asked.map((url) => url.slice(11, 12))).toEqual(['a', 'b', 'a']);
});

test('the cache keeps the newest songs and drops damaged ones', () => {
  const put = (cache: typeof EMPTY_CACHE, itemId: string, now: number) =>
    cachePut(cache, { account: 'x', itemId, part: 'intro' }, null, now, 2);
  const cache = ['a', 'b', 'c'].reduce((all, id, i) => put(all, id, i), EMPTY_CACHE);
  expect(Object.keys(cache.songs)).toEqual(['x|b', 'x|c']);
  expect(cacheGet(cache, 'x', 'b')).toEqual({ intro: null });
  const tuple = [0, 45, 0, 1, 1, 0, 45, 45, 45, 0];
  const songs = { good: { t: 1, i: tuple.with(2, 120) }, slow: { t: 1, i: tuple }, short: { t: 1, o: [1] } };
  expect(Object.keys(readCache(JSON.stringify({ v: 2, songs })).songs)).toEqual(['good']);
  expect(readCache(JSON.stringify({ v: 1, songs }))).toEqual(EMPTY_CACHE);
});
