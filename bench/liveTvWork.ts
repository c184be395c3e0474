/*
 * Measures the app's Live TV code in plain Node, on files from the folder given as the first
 * argument. The playlist is read first, because its channels feed the rest: they choose what is
 * kept of the guide, are written out and read again, and fill the search index. Last come endless,
 * damaged inputs, to see how the time grows with their size. The result is printed as a single
 * JSON text for the process that started this one.
 */
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { channelsLines, readChannels } from '@/iptv/channelsFile';
import { M3uParser, parseM3u } from '@/iptv/m3u';
import type { IptvChannel } from '@/iptv/records';
import { buildSearchIndexInSteps, searchChannels } from '@/iptv/search';
import { createPauses, textChunks } from '@/iptv/transport';
import { M3uSplitter } from '@/iptv/vod/m3uTitles';
import { parseXmltv, XmltvWindowParser } from '@/iptv/xmltv';
import { median, type Row } from './row';

const folder = process.argv[2] ?? '';
const HOUR = 3_600_000;
const WANTED = 50;
const TIMES = 5;

/** In the pieces in which a device reads. */
async function* bytesOf(name: string): AsyncGenerator<Uint8Array> {
  const file = await open(join(folder, name));
  try {
    for (;;) {
      // Each piece gets a buffer of its own, as the reader may still hold the one before. The last
      // piece is usually shorter, so only the bytes that were read are passed on.
      const { bytesRead, buffer } = await file.read(new Uint8Array(524_288));
      if (!bytesRead) return;
      yield buffer.subarray(0, bytesRead);
    }
  } finally {
    // Also runs when the reader stops early or fails.
    await file.close();
  }
}
const textOf = (name: string) => textChunks(bytesOf(name));

async function decode(name: string): Promise<void> {
  // Takes all the text and drops it: the yardstick for the real readers.
  for await (const _ of textOf(name));
}

/** How long it took, and the longest time that nothing else got a turn. */
async function timed(work: () => Promise<unknown>): Promise<{ ms: number; gap: number }> {
  const began = performance.now();
  let gap = 0;
  let last = began;
  let isOver = false;
  // Asks for a turn again and again. While work holds the thread no timer fires, so the longest
  // time between two turns is the longest hold-up.
  const tick = () => {
    const now = performance.now();
    gap = Math.max(gap, now - last);
    last = now;
    if (!isOver) setTimeout(tick, 0);
  };
  tick();
  await work();
  // Set before the last tick, which then counts the final stretch of work without asking for
  // another turn.
  isOver = true;
  tick();
  return { ms: performance.now() - began, gap };
}

const megabytes = () => {
  // Without the flag that exposes the collector this does nothing, and the figure includes
  // garbage.
  global.gc?.();
  return process.memoryUsage().heapUsed / 1e6;
};

const row = (name: string, value: number, unit: string, note: string): Row => ({
  name,
  value: Math.round(value * 10) / 10,
  unit,
  note,
});

/** Reading beside plain decoding, by turns: the machine is as fast for the one as for the other. */
async function compared(
  name: string,
  file: string,
  wished: number,
  read: () => Promise<unknown>,
): Promise<Row[]> {
  const shares: number[] = [];
  const gaps: number[] = [];
  for (let i = 0; i < TIMES; i++) {
    const plain = await timed(() => decode(file));
    const { ms, gap } = await timed(read);
    // Divided by the decoding right before it: 900 ms after 300 ms counts as 3.
    shares.push(ms / plain.ms);
    gaps.push(gap);
  }
  return [
    row(
      `${name}: reading`,
      median(shares),
      'times',
      `as long as decoding the text; wished: at most ${wished}`,
    ),
    row(`${name}: longest hold-up`, median(gaps), 'ms', 'of everything else meanwhile'),
  ];
}

/** What never ends, as a real provider may send it: twice as much of it must not take more than twice as long. */
const ENDLESS: Record<string, (text: string) => unknown> = {
  // Each key is the piece that gets repeated, and its function reads the result. None of them ever
  // closes what it opens, so a reader that goes back to the start with each new piece would show
  // here.
  x: (text) => readBy(new M3uParser(), text),
  '="': (text) => readBy(new M3uParser(), `#EXTINF:-1 ${text}`),
  '<channel id="a">': (text) => readBy(new XmltvWindowParser({ from: 0, to: 1 }), text),
  '<programme ': (text) => readBy(new XmltvWindowParser({ from: 0, to: 1 }), text),
  '?': splitLong,
  '-': splitLong,
};
/** Films and episodes whose names and addresses are as long as a line may be. */
function splitLong(text: string): void {
  const splitter = new M3uSplitter();
  // One title for each million characters: 40 MB become 40 titles, 20 MB become 20.
  for (let at = 0; at < text.length; at += 1e6) {
    const part = text.slice(at, at + 1e6);
    splitter.add([{ id: '', name: `a${part}b S1E1`, group: '', url: `http://tv/series/${part}\rb` }]);
  }
}
function readBy(parser: { push(text: string): void; end(): unknown }, text: string): void {
  // Pushed in pieces, 39 of them for 20 MB. A parser that scans all it has kept at each push would
  // take about four times as long for twice the text.
  for (let at = 0; at < text.length; at += 524_288) parser.push(text.slice(at, at + 524_288));
  parser.end();
}
async function growthRow(): Promise<Row> {
  let worst = 0;
  for (const [unit, read] of Object.entries(ENDLESS)) {
    const took = (megabytes: number) => {
      // The count may be a fraction, which repeat cuts off: 20 MB of an 11-character piece are
      // 1,818,181 repeats.
      const text = unit.repeat((megabytes * 1e6) / unit.length);
      return median(
        Array.from({ length: TIMES }, () => {
          const began = performance.now();
          read(text);
          return performance.now() - began;
        }),
      );
    };
    // Only the worst ratio is kept: 300 ms beside 150 ms gives 2, which is linear growth.
    worst = Math.max(worst, took(40) / took(20));
  }
  return row(
    'Damaged lists, 40 MB beside 20 MB',
    worst,
    'times',
    'as long, the worst of six; wished: about 2',
  );
}

async function measure(): Promise<Row[]> {
  const rows: Row[] = [];
  const empty = megabytes();
  let channels: IptvChannel[] = [];
  rows.push(
    ...(await compared('200,000 channels', 'playlist', 15, async () => {
      // Each run replaces the list of the one before, so the memory measured afterwards is that of
      // one list.
      ({ channels } = await parseM3u(textOf('playlist')));
    })),
    row('200,000 channels: memory', megabytes() - empty, 'MB', 'for the list, after reading it'),
  );

  // Channels without a guide id add nothing, and shared ids count once, so there may be fewer than
  // 50.
  const keep = new Set(channels.slice(0, WANTED).flatMap(({ epgId }) => epgId ?? []));
  const window = { from: Date.now(), to: Date.now() + 6 * HOUR };
  // Taken with the channels already in memory, so that the difference is the guide alone.
  const before = megabytes();
  let guide: unknown;
  for (const [name, file] of [
    ['Guide of 100 MB', 'guide'],
    ['The same, packed', 'packed'],
  ] as const)
    rows.push(
      ...(await compared(name, file, 5, async () => {
        // Kept outside the loop, so that the last guide is still held when the memory is measured.
        // Each run gets a copy of the set, so none can change what the next one keeps.
        ({ guide } = await parseXmltv(textOf(file), { ...window, keep: new Set(keep) }));
      })),
    );
  rows.push(row('Guide of 100 MB: memory', megabytes() - before, 'MB', `for ${WANTED} channels of it`));
  if (!guide) throw new Error('No guide was read');

  const saved = join(folder, 'saved');
  const writing = await timed(async () => {
    const file = await open(saved, 'w');
    for (const line of channelsLines('p', channels)) await file.write(line);
    await file.close();
  });
  const began = performance.now();
  let first = 0;
  const reading = await timed(() =>
    readChannels(textOf('saved'), 'p', () => {
      first = performance.now() - began;
    }),
  );
  rows.push(
    row('Saved list: its first channels after', first, 'ms', 'there to be shown while the rest is read'),
    row('Saved list: shown again after', reading.ms, 'ms', '200,000 channels from the device'),
    row('Saved list: longest hold-up', Math.max(writing.gap, reading.gap), 'ms', 'written and read again'),
  );

  // Built twice: the timing drops what its work returns, so the index for the queries comes from
  // the second call.
  const preparing = await timed(() => buildSearchIndexInSteps(channels, createPauses()));
  const index = await buildSearchIndexInSteps(channels, createPauses());
  if (!index) throw new Error('No index was built');
  // Queries of different kinds, one of them with no match intended; the slowest one is reported.
  const took = ['news', 'silver cinema', '1500', 'nothing like it'].map((query) => {
    const began = performance.now();
    searchChannels(index, query, 300);
    return performance.now() - began;
  });
  return [
    ...rows,
    row(
      'Search: preparing 200,000 names',
      preparing.ms,
      'ms',
      `longest hold-up ${Math.round(preparing.gap)} ms`,
    ),
    row('Search in 200,000 channels', Math.max(...took), 'ms', 'the slowest of four queries'),
    await growthRow(),
  ];
}

// Standard output carries only this text, since the caller parses all of it.
measure().then((rows) => console.log(JSON.stringify(rows)));
