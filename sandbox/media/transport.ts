import { RATE, type Reel, SHOT } from './film';
import { pictureSet, sequenceSet } from './h264';
import { filmSound, SOUND_FRAME, SOUND_RATE, soundFramesUntil } from './sound';

const PACKET = 188;
const CLOCK = 90_000;
/** A server's streams begin ten seconds after zero. */
const LEAD = 10 * CLOCK;
const PLACES = { table: 0, map: 0x1000, video: 0x100, sound: 0x101 };

const crc = (bytes: Buffer): number => {
  let value = 0xffffffff;
  for (const byte of bytes) {
    value ^= byte << 24;
    for (let bit = 0; bit < 8; bit++) value = value & 0x80000000 ? (value << 1) ^ 0x04c11db7 : value << 1;
  }
  return value >>> 0;
};

const section = (id: number, body: number[]): Buffer => {
  const length = body.length + 9;
  const head = Buffer.from([id, 0xb0 | (length >> 8), length & 255, 0, 1, 0xc1, 0, 0, ...body]);
  const end = Buffer.alloc(4);
  end.writeUInt32BE(crc(head));
  return Buffer.concat([Buffer.from([0]), head, end]);
};
const pid = (place: number, flags = 0xe0) => [flags | (place >> 8), place & 255];
const PROGRAMS = section(0, [0, 1, ...pid(PLACES.map)]);
const STREAMS = section(2, [
  ...pid(PLACES.video),
  0xf0,
  0,
  0x1b,
  ...pid(PLACES.video),
  0xf0,
  0,
  0x0f,
  ...pid(PLACES.sound),
  0xf0,
  0,
]);

const stamp = (time: number, mark: number) => [
  (mark << 4) | (Math.floor(time / 2 ** 30) << 1) | 1,
  (time >>> 22) & 255,
  ((time >>> 14) & 0xfe) | 1,
  (time >>> 7) & 255,
  ((time << 1) & 0xfe) | 1,
];

/** Cuts units of media into the packets of a transport stream. */
class Packets {
  #out: Buffer[] = [];
  #counters = new Map<number, number>();

  add(place: number, payload: Buffer, time?: number, key = false) {
    for (let at = 0; at < payload.length; ) {
      const first = at === 0;
      const extra = first && time !== undefined ? [key ? 0x50 : 0x10, ...clockOf(time)] : [];
      const room = PACKET - 4 - (extra.length ? extra.length + 1 : 0);
      const take = Math.min(room, payload.length - at);
      const spare = room - take;
      const packet = Buffer.alloc(PACKET, 0xff);
      const count = this.#counters.get(place) ?? 0;
      this.#counters.set(place, (count + 1) & 15);
      const padded = extra.length > 0 || spare > 0;
      packet.set([0x47, (first ? 0x40 : 0) | (place >> 8), place & 255, (padded ? 0x30 : 0x10) | count]);
      if (padded) {
        const length = PACKET - 5 - take;
        packet[4] = length;
        if (length) packet.set(extra.length ? extra : [0], 5);
      }
      payload.copy(packet, PACKET - take, at, at + take);
      this.#out.push(packet);
      at += take;
    }
  }

  /** One unit with its time; of unknown length when it is a picture. */
  unit(place: number, stream: number, time: number, data: Buffer, clocked: boolean, key: boolean) {
    const length = clocked ? 0 : data.length + 8;
    const head = Buffer.from([0, 0, 1, stream, length >> 8, length & 255, 0x80, 0x80, 5, ...stamp(time, 2)]);
    this.add(place, Buffer.concat([head, data]), clocked ? time - CLOCK / 10 : undefined, key);
  }

  end = () => Buffer.concat(this.#out);
}

const clockOf = (time: number) => [
  (time / 2 ** 25) & 255,
  (time >>> 17) & 255,
  (time >>> 9) & 255,
  (time >>> 1) & 255,
  ((time & 1) << 7) | 0x7e,
  0,
];

const START = Buffer.from([0, 0, 0, 1]);

/**
 * Seconds `from` up to `to` of a film, with one language, as a piece that plays on its own. `soundFirst`: the sound begins
 * with the shot, and so before the picture.
 */
export const transportSegment = (
  reel: Reel,
  language: string | undefined,
  from: number,
  to: number,
  soundFirst = false,
): Buffer => {
  const packets = new Packets();
  packets.add(PLACES.table, padded(PROGRAMS));
  packets.add(PLACES.map, padded(STREAMS));
  const { frames } = filmSound(language);
  let key = 0;
  for (let second = soundFirst ? from - (from % SHOT) : from; second < to; second++) {
    if (second === from || second % SHOT === 0) key = second;
    for (let picture = 0; second >= from && picture < RATE; picture++) {
      const since = (second - key) * RATE + picture;
      const sets = since ? [] : [START, sequenceSet(reel.size), START, pictureSet()];
      const unit = Buffer.concat([
        START,
        Buffer.from([9, 0xf0]),
        ...sets,
        START,
        reel.frame(second, picture, since),
      ]);
      packets.unit(
        PLACES.video,
        0xe0,
        LEAD + ((second * RATE + picture) * CLOCK) / RATE,
        unit,
        true,
        since === 0,
      );
    }
    const last = soundFramesUntil(second + 1);
    for (let n = soundFramesUntil(second); n < last; n += 8) {
      const group = Array.from({ length: Math.min(8, last - n) }, (_, at) =>
        withHead(frames[(n + at) % frames.length] as Buffer),
      );
      packets.unit(
        PLACES.sound,
        0xc0,
        LEAD + Math.round((n * SOUND_FRAME * CLOCK) / SOUND_RATE),
        Buffer.concat(group),
        false,
        false,
      );
    }
  }
  return packets.end();
};

/** Tables fill their packet. */
const padded = (table: Buffer) => Buffer.concat([table, Buffer.alloc(PACKET - 4 - table.length, 0xff)]);

const withHead = (frame: Buffer): Buffer => {
  const length = frame.length + 7;
  return Buffer.concat([
    Buffer.from([
      0xff,
      0xf1,
      0x4c,
      0x80 | (length >> 11),
      (length >> 3) & 255,
      ((length & 7) << 5) | 0x1f,
      0xfc,
    ]),
    frame,
  ]);
};
