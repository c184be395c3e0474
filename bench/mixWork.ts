/*
 * Measures the beat analysis on a generated song of known tempo, and what it costs to store a
 * result in a full cache. The analysis is set beside a bare FFT pass and another library's tempo
 * search on the same samples. Its first run is checked and also supplies the piece that is stored
 * later, so the analysis has to come before the cache part.
 */
import { analyzeFullBuffer } from 'realtime-bpm-analyzer';
import { analyseBeats } from '@/audio/mix/beats';
import { createRealFft } from '@/audio/mix/fft';
import { hopOf } from '@/audio/mix/onsets';
import {
  type AutomixCache,
  CACHE_CAP,
  cachePut,
  changedSong,
  EMPTY_CACHE,
  pieceOf,
} from '@/audio/mix/pieces';
import { Changes } from '@/settings/changes';
import { RATE, song } from '../tests/unit/testSongs';
import { median, type Row, timed } from './row';

const TIMES = 5;
const SIZE = 512;

async function timedOften(work: () => unknown): Promise<number> {
  const runs: number[] = [];
  for (let i = 0; i < TIMES; i++) runs.push(await timed(work));
  return median(runs);
}

/** As often as the analysis looks at the sound, and nothing else. */
function transform(samples: Float32Array): void {
  const fft = createRealFft(SIZE);
  // One output for all windows, with 257 values for a window of 512 samples.
  const output = new Float32Array(SIZE / 2 + 1);
  // Stops at the last window that fits whole; a shorter rest is left out.
  for (let at = 0; at + SIZE <= samples.length; at += hopOf(RATE))
    fft.magnitudes(samples.subarray(at, at + SIZE), output);
}

export async function measure(): Promise<Row[]> {
  const samples = song({ bpm: 128, first: 0.3, seconds: 45 });
  const holdUps: number[] = [];
  const analyse = async () => {
    let longest = 0;
    let since = performance.now();
    // The analysis calls this between its slices. The time since the last pause is noted first,
    // then others get a turn, and the clock starts again afterwards, so that the waiting doesn't
    // count.
    const pause = async () => {
      longest = Math.max(longest, performance.now() - since);
      await new Promise((resolve) => setTimeout(resolve));
      since = performance.now();
    };
    const result = await analyseBeats(samples, RATE, { pause });
    holdUps.push(longest);
    return result;
  };
  const found = await analyse();
  // Without a result the tempo counts as 0 and this throws too, so the code below can rely on one
  // being there.
  if (Math.round(found?.bpm ?? 0) !== 128) throw new Error(`Found ${found?.bpm} beats a minute, not 128.`);
  const whole = await timedOften(analyse);
  const pass = await timedOften(() => transform(samples));

  // Filled once outside the timing, so the library is measured on its analysis alone.
  const buffer = new AudioBuffer({ length: samples.length, sampleRate: RATE });
  buffer.copyToChannel(samples as Float32Array<ArrayBuffer>, 0);
  const library = await timedOften(() => analyzeFullBuffer(buffer));

  const piece = pieceOf(found as NonNullable<typeof found>, 155.3);
  let cache: AutomixCache = EMPTY_CACHE;
  const put = (song: number, part: 'intro' | 'outro') => {
    // The number in hexadecimal, padded to 32 digits: song 10 ends in "0a". Each song thus has its
    // own id.
    const itemId = song.toString(16).padStart(32, '0');
    const account = `${itemId}:${itemId}`;
    cache = cachePut(cache, { account, itemId, part }, piece, song, CACHE_CAP);
  };
  const songs: AutomixCache['songs'] = {};
  for (let song = 0; song < CACHE_CAP; song++) {
    // Each song goes into an empty cache and is then gathered, so that filling doesn't get slower
    // with the size already reached.
    cache = EMPTY_CACHE;
    put(song, 'intro');
    put(song, 'outro');
    Object.assign(songs, cache.songs);
  }
  cache = { v: 2, songs };
  const text = JSON.stringify(cache);
  const changes = new Changes('audio.automix.changes', () => text);
  changes.read(text);
  // Replaces a part of a song that is already there, so the number of songs stays the same over
  // all runs. Only that song is handed on as changed, not the whole cache.
  const stored = await timedOften(() => {
    put(0, 'intro');
    const key = '0'.repeat(32);
    changes.put([changedSong(cache, { account: `${key}:${key}`, itemId: key })]);
  });
  const ms = (value: number) => Math.round(value * 10) / 10;
  return [
    { name: 'Beats and loudness of 45 s of music', value: ms(whole), unit: 'ms', note: 'in slices of 8 ms' },
    { name: 'One FFT pass over it', value: ms(pass), unit: 'ms', note: '' },
    { name: 'Its tempo alone, by realtime-bpm-analyzer', value: ms(library), unit: 'ms', note: '' },
    { name: 'Longest hold-up of the analysis', value: ms(median(holdUps)), unit: 'ms', note: '' },
    {
      name: 'Storing a piece among 2,000 songs',
      value: ms(stored),
      unit: 'ms',
      note: `${Math.round(text.length / 1000)} kB in all`,
    },
  ];
}
