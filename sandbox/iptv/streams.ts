import type { Art } from '../jellyfin/model';
import { Reel } from '../media/film';
import { transportSegment } from '../media/transport';
import { type Channel, LOOKS } from './channels';
import { programmesFrom } from './programmes';

// Live channels: pictures of what is on now, with the time of day on them.

const SIZE = { width: 1280, height: 720 };
const DAY_SECONDS = 86_400;
const HLS_SECONDS = 4;
const HLS_PIECES = 5;
const TS_SECONDS = 2;
/** A player begins with so much that was sent before it came. */
const HEAD_START = 4;
const PACKET = 188;

const reelOf = (channel: Channel, second: number): Reel => {
  const [programme] = programmesFrom(channel, second * 1000, 1);
  const looks = LOOKS[channel.genre];
  const look = looks[(programme?.title.length ?? 0) % looks.length] as Art['look'];
  const art: Art = { style: 'film', look, seed: `live ${look} ${channel.id % 3}`, title: '', has: [] };
  return new Reel({ name: `${channel.name} · ${programme?.title}`, art, seconds: DAY_SECONDS }, SIZE);
};

/** Time stamps begin anew each day: they would not fit otherwise. */
const piece = (channel: Channel, from: number, seconds: number): Buffer => {
  const second = from % DAY_SECONDS;
  return transportSegment(reelOf(channel, from), undefined, second, second + seconds);
};

export const hlsPlaylist = (channel: Channel, now: number): string => {
  const next = Math.floor(now / 1000 / HLS_SECONDS);
  const lines = [
    '#EXTM3U',
    '#EXT-X-VERSION:3',
    `#EXT-X-TARGETDURATION:${HLS_SECONDS}`,
    `#EXT-X-MEDIA-SEQUENCE:${next - HLS_PIECES}`,
  ];
  for (let at = next - HLS_PIECES; at < next; at++) {
    if ((at * HLS_SECONDS) % DAY_SECONDS === 0) lines.push('#EXT-X-DISCONTINUITY');
    lines.push(`#EXTINF:${HLS_SECONDS}.0,`, `/hls/${channel.id}/${at}.ts`);
  }
  return `${lines.join('\n')}\n`;
};

export const hlsPiece = (channel: Channel, at: number): Buffer =>
  piece(channel, at * HLS_SECONDS, HLS_SECONDS);

/** Pieces are numbered from zero each; a stream that goes on counts on. */
const continued = (data: Buffer, counters: Map<number, number>): Buffer => {
  for (let at = 0; at < data.length; at += PACKET) {
    const place = data.readUInt16BE(at + 1) & 0x1fff;
    const count = ((counters.get(place) ?? -1) + 1) & 15;
    counters.set(place, count);
    data[at + 3] = ((data[at + 3] ?? 0) & 0xf0) | count;
  }
  return data;
};

/** A transport stream that never ends, as fast as the clock goes. */
export const endlessStream = (channel: Channel, now: () => number, onEnd: () => void) => {
  const counters = new Map<number, number>();
  let second = Math.floor(now() / 1000) - HEAD_START;
  second -= second % TS_SECONDS;
  let waking: NodeJS.Timeout | undefined;
  return new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        const early = (second + TS_SECONDS) * 1000 - now();
        if (early > 0)
          await new Promise((resolve) => {
            waking = setTimeout(resolve, early);
          });
        controller.enqueue(new Uint8Array(continued(piece(channel, second, TS_SECONDS), counters)));
        second += TS_SECONDS;
      },
      cancel() {
        clearTimeout(waking);
        onEnd();
      },
    },
    { highWaterMark: 0 },
  );
};
