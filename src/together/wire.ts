import * as z from 'zod/mini';
import { isObject, parsed } from '@/basics/guards';
import type { Anchor } from './timeline';

// What devices in a nearby room say to each other: one JSON text for each message. Nothing that fails a test gets in.

export const PROTOCOL_VERSION = 1;
export const MAX_SHARED_ENTRIES = 300;
export const MAX_PICK_ITEMS = 300;
export const MAX_ID = 64;

const text = z.string();
const flag = z.boolean();
const maybe = <T extends z.core.SomeType>(type: T) => z.optional(type);
const textOrNull = z.nullable(z.string());
const named = z.string().check(z.minLength(1));
const short = z.string().check(z.minLength(1), z.maxLength(MAX_ID));

const anchor = z.object({
  playing: flag,
  rate: z.number().check(z.positive()),
  hostTime: z.number(),
  position: z.number(),
}) satisfies z.ZodMiniType<Anchor>;

const member = z.object({
  id: text,
  name: text,
  /** Plays its own download. */
  local: flag,
  buffering: maybe(flag),
  /** By the host's clock. */
  joinedAt: maybe(z.number()),
  canHost: maybe(flag),
  /** Its link is down, and the host waits for it. */
  away: maybe(flag),
  /** Can make a hotspot. */
  maker: maybe(flag),
  /** Streams from its own server. */
  server: maybe(flag),
  noMedia: maybe(flag),
});
export type Member = z.infer<typeof member>;

const item = z.object({
  id: named,
  name: text,
  type: text,
  serverId: maybe(textOrNull),
  seriesName: maybe(textOrNull),
  runTimeTicks: maybe(z.nullable(z.number())),
  mediaSourceId: maybe(textOrNull),
  container: maybe(textOrNull),
  album: maybe(textOrNull),
  artist: maybe(textOrNull),
  /** Where guests with an account on the same server find the cover. */
  albumId: maybe(textOrNull),
  albumTag: maybe(textOrNull),
  /** Where the host shares the file and its picture; null where it doesn't. */
  path: maybe(textOrNull),
  art: maybe(textOrNull),
});
/** What a session plays. In a group of the server only the first three are there. */
export type SharedItem = z.infer<typeof item>;

const repeat = z.enum(['off', 'all', 'one']);
const queue = z
  .object({
    entries: z.array(z.object({ key: named, item })).check(z.maxLength(MAX_SHARED_ENTRIES)),
    index: z.number(),
    shuffle: flag,
    repeat,
    /** Spoken word. */
    longForm: flag,
  })
  .check(
    z.refine(({ entries, index }) =>
      entries.length ? index >= 0 && index < entries.length : index === 0 || index === -1,
    ),
  );
export type SharedQueue = z.infer<typeof queue>;

const pickItem = z.object({
  id: short,
  name: text,
  type: text,
  serverId: maybe(textOrNull),
  mediaType: maybe(textOrNull),
  /** Without the lengths of songs nobody could tell whose player has only gone on to the next one. */
  runTimeTicks: maybe(z.nullable(z.number())),
});
export type PickItem = z.infer<typeof pickItem>;
const pickItems = z.array(pickItem).check(z.maxLength(MAX_PICK_ITEMS));

const pick = z.object({
  item: pickItem,
  /** What to play after it. */
  queue: maybe(pickItems),
  /** What it was picked from, and its place there. */
  list: maybe(pickItems),
  index: maybe(z.int().check(z.nonnegative())),
  context: maybe(pickItem),
  shuffle: maybe(flag),
  /** In ticks. */
  start: maybe(z.number().check(z.nonnegative())),
});
/** A guest's wish to play something for everyone. */
export type Pick = z.infer<typeof pick>;

const position = maybe(z.number());
const control = z.discriminatedUnion('action', [
  z.object({ action: z.literal('play'), position }),
  z.object({ action: z.literal('pause'), position }),
  z.object({
    action: z.literal('seek'),
    position: z.number().check(z.nonnegative()),
    media: maybe(z.number()),
  }),
  z.object({ action: z.literal('rate'), rate: z.number().check(z.minimum(0.25), z.maximum(4)) }),
  z.object({ action: z.literal('next') }),
  z.object({ action: z.literal('previous') }),
  z.object({ action: z.literal('jump'), key: named }),
  z.object({ action: z.literal('shuffle'), on: flag }),
  z.object({ action: z.literal('repeat'), mode: repeat }),
]);

const kind = z.enum(['video', 'audio']);
const stream = z.nullable(z.object({ service: text, path: text }));
const track = maybe(textOrNull);
const members = z.array(member);
const seq = z.number();

const message = z.discriminatedUnion('t', [
  z.object({
    t: z.literal('hello'),
    name: text,
    /** What the guest has downloaded. */
    have: z.array(text),
    memberId: maybe(textOrNull),
    canHost: maybe(flag),
    maker: maybe(flag),
    /** Takes "memberDelta". */
    deltas: maybe(flag),
    /** Follows when the room plays something else. */
    rooms: maybe(flag),
  }),
  z.object({
    t: z.literal('welcome'),
    sessionId: text,
    item: z.nullable(item),
    stream,
    onlyHostControls: flag,
    anchor,
    /** The guest's member id. */
    you: maybe(text),
    kind: maybe(kind),
    queue: maybe(queue),
    track,
    key: maybe(textOrNull),
    epoch: maybe(z.number()),
    hostId: maybe(textOrNull),
    members: maybe(members),
    media: maybe(z.number()),
    speaker: maybe(textOrNull),
  }),
  z.object({ t: z.literal('ping'), id: z.number(), t0: z.number() }),
  z.object({ t: z.literal('pong'), id: z.number(), t0: z.number(), t1: z.number(), t2: z.number() }),
  z.object({ t: z.literal('state'), seq, anchor, waiting: flag, track }),
  z.object({ t: z.literal('queue'), seq, queue, by: maybe(textOrNull) }),
  z.object({
    t: z.literal('media'),
    seq,
    media: z.number(),
    kind,
    item: z.nullable(item),
    stream,
    anchor,
    queue: maybe(queue),
    track,
    by: maybe(textOrNull),
  }),
  z.object({ t: z.literal('pick'), pick }),
  z.object({
    t: z.literal('buffering'),
    buffering: flag,
    local: flag,
    canHost: maybe(flag),
    server: maybe(flag),
    noMedia: maybe(flag),
    media: maybe(z.number()),
  }),
  z.object({ t: z.literal('members'), members, onlyHostControls: flag }),
  z.object({ t: z.literal('memberDelta'), upsert: members, gone: z.array(text), onlyHostControls: flag }),
  z.object({ t: z.literal('speaker'), target: z.nullable(named), fallback: maybe(flag) }),
  z.object({ t: z.literal('denied'), reason: text }),
  z.object({ t: z.literal('removed'), reason: text }),
  z.object({ t: z.literal('end') }),
  z.object({ t: z.literal('leave') }),
]);
type ControlMessage = { t: 'control' } & z.infer<typeof control>;
export type NearbyMessage = z.infer<typeof message> | ControlMessage;

const context = z.object({
  v: z.literal(PROTOCOL_VERSION),
  name: text,
  /** Has the room's title downloaded. */
  have: flag,
  key: maybe(text),
  memberId: maybe(text),
  device: maybe(z.unknown()),
});
/** What a guest sends as it asks to join. */
export type JoinContext = Omit<z.infer<typeof context>, 'device'> & { device?: string };

export type LinkFrame = { t: 'join'; ctx: JoinContext } | { t: 'accept' } | { t: 'decline'; reason: string };

const passes = (type: z.ZodMiniType, value: unknown): boolean => type.safeParse(value).success;
export const isPick = (value: unknown): value is Pick => passes(pick, value);
export const isQueue = (value: unknown): value is SharedQueue => passes(queue, value);

function readObject(json: string | null | undefined): Record<string, unknown> | null {
  const value = parsed(json);
  return isObject(value) && value.v === PROTOCOL_VERSION ? value : null;
}

// Messages, once the link is up

export const encode = (sent: NearbyMessage): string => JSON.stringify({ v: PROTOCOL_VERSION, ...sent });

export function decode(json: string): NearbyMessage | null {
  const value = readObject(json);
  if (!value || !passes(value.t === 'control' ? control : message, value)) return null;
  const { v: _, ...received } = value;
  return received as NearbyMessage;
}

// Asking to join, before that

export function decodeJoinContext(json: string | null | undefined): JoinContext | null {
  const { data } = context.safeParse(readObject(json));
  if (!data) return null;
  const { device, ...rest } = data;
  const isKey = passes(short, device);
  return isKey ? { ...rest, device: device as string } : rest;
}

const REFUSED = 'The host did not let you join.';

export function encodeLink(frame: LinkFrame): string {
  const { t: l, ...rest } = frame;
  const { ctx, ...more } = { ctx: undefined, ...rest };
  return JSON.stringify({ ...ctx, ...more, v: PROTOCOL_VERSION, l });
}

export function decodeLink(json: string): LinkFrame | null {
  const value = readObject(json);
  if (value?.l === 'accept') return { t: 'accept' };
  if (value?.l === 'decline')
    return { t: 'decline', reason: typeof value.reason === 'string' ? value.reason : REFUSED };
  const ctx = value?.l === 'join' ? decodeJoinContext(json) : null;
  return ctx && { t: 'join', ctx };
}
