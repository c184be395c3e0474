import * as z from 'zod/mini';
import { parsed } from '@/basics/guards';
import { inOneLine } from './clip';
import { isIpv4 } from './joinCode';
import { isPublicKey, utf8Length } from './sealedBox';

// What devices without a common network say to each other by Bluetooth: first what a room is, then how to meet.

const RENDEZVOUS_VERSION = 1;
const MAX_MESSAGE_BYTES = 4096;
const MAX_INFO_BYTES = 200;
const MAX_NAME = 100;
const MAX_REASON = 200;

const readObject = (text: string, most: number): unknown =>
  text.length > most || utf8Length(text) > most ? null : parsed(text);

// A room, as it is offered

const session = z.string().check(z.regex(/^[0-9a-f]{8}$/));
const CAN_HOTSPOT = 1;
const CAN_JOIN_WIFI = 2;
const infoText = z.object({
  v: z.literal(RENDEZVOUS_VERSION),
  s: session,
  h: z.string(),
  n: z.string(),
  k: z.enum(['v', 'a']),
  p: z.enum(['a', 'd']),
  c: z.int().check(z.minimum(0), z.maximum(3)),
});

export type RendezvousInfo = {
  /** The session's short id. */
  session: string;
  host: string;
  title: string;
  kind: 'video' | 'audio';
  canHotspot: boolean;
  canJoinWifi: boolean;
};

const written = (text: string) => utf8Length(JSON.stringify(text)) - 2;

/** The longest beginning that takes no more bytes in JSON. */
function fitJsonString(text: string, most: number): string {
  let fitted = '';
  let size = 0;
  for (const letter of text) {
    size += written(letter);
    if (size > most) break;
    fitted += letter;
  }
  return fitted;
}

/** The host's name comes before the title: that one gives way first. */
export function encodeInfo({ session: s, host, title, kind, canHotspot, canJoinWifi }: RendezvousInfo) {
  const c = (canHotspot ? CAN_HOTSPOT : 0) + (canJoinWifi ? CAN_JOIN_WIFI : 0);
  const write = (h: string, n: string) =>
    JSON.stringify({ v: RENDEZVOUS_VERSION, s, h, n, k: kind === 'audio' ? 'a' : 'v', p: 'd', c });
  const room = MAX_INFO_BYTES - utf8Length(write('', ''));
  const shownTitle = fitJsonString(title, Math.max(0, room - written(host)));
  return write(fitJsonString(host, room - written(shownTitle)), shownTitle);
}

export function decodeInfo(text: string): RendezvousInfo | null {
  const { data } = infoText.safeParse(readObject(text, MAX_INFO_BYTES));
  if (!data) return null;
  return {
    session: data.s,
    host: inOneLine(data.h, MAX_INFO_BYTES),
    title: inOneLine(data.n, MAX_INFO_BYTES),
    kind: data.k === 'a' ? 'audio' : 'video',
    canHotspot: (data.c & CAN_HOTSPOT) > 0,
    canJoinWifi: (data.c & CAN_JOIN_WIFI) > 0,
  };
}

// Meeting

const name = z.string().check(z.maxLength(MAX_NAME));
const box = z.string().check(z.minLength(1), z.maxLength(MAX_MESSAGE_BYTES));
const reason = z.string().check(z.maxLength(MAX_REASON));
const platform = z.enum(['apple', 'android']);

const message = z.discriminatedUnion('t', [
  z.object({
    t: z.literal('hello'),
    pub: z.string().check(z.refine(isPublicKey)),
    platform,
    canHotspot: z.boolean(),
    canJoinWifi: z.boolean(),
    name: z.optional(name),
    /** Of a guest. */
    memberId: z.optional(name),
    /** Of a host. */
    session: z.optional(session),
  }),
  z.object({ t: z.literal('join'), box }),
  z.object({ t: z.literal('accept'), box }),
  z.object({ t: z.literal('wifi'), box }),
  z.object({ t: z.literal('addr'), box }),
  z.object({ t: z.literal('decline'), reason }),
  z.object({ t: z.literal('error'), reason }),
]);
export type RendezvousMessage = z.infer<typeof message>;

export const encodeRendezvous = (sent: RendezvousMessage): string =>
  JSON.stringify({ v: RENDEZVOUS_VERSION, ...sent });

export function decodeRendezvous(text: string): RendezvousMessage | null {
  const value = readObject(text, MAX_MESSAGE_BYTES) as { v?: unknown } | null;
  return value?.v === RENDEZVOUS_VERSION ? (message.safeParse(value).data ?? null) : null;
}

// What lies sealed in the boxes

const bytesWithin = (least: number, most: number) =>
  z.refine<string>((text) => text.length >= least && utf8Length(text) <= most);
const bodies = {
  join: z.object({ t: z.literal('join'), name, have: z.boolean() }),
  accept: z.object({
    t: z.literal('accept'),
    rejoinKey: z.string().check(z.regex(/^[0-9a-f]{20}$/)),
    /** Who makes the network. */
    maker: z.enum(['host', 'guest']),
  }),
  wifi: z.object({
    t: z.literal('wifi'),
    ssid: z.string().check(bytesWithin(1, 32)),
    password: z.string().check(z.maxLength(128)),
  }),
  addr: z.object({
    t: z.literal('addr'),
    addrs: z.array(z.string().check(z.refine(isIpv4))).check(z.minLength(1), z.maxLength(8)),
    port: z.int().check(z.minimum(1), z.maximum(65_535)),
  }),
};
export type Bodies = { [Name in keyof typeof bodies]: z.infer<(typeof bodies)[Name]> };

/** Null for what isn't such a body. */
export const readBody = <Name extends keyof Bodies>(type: Name, value: unknown): Bodies[Name] | null =>
  (bodies[type].safeParse(value).data as Bodies[Name] | undefined) ?? null;
