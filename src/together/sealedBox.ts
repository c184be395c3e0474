import { chacha20poly1305 } from '@noble/ciphers/chacha.js';
import { x25519 } from '@noble/curves/ed25519.js';
import { hkdf } from '@noble/hashes/hkdf.js';
import { hmac } from '@noble/hashes/hmac.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { fromBase64Url, toBase64Url } from '@/basics/base64Url';

// What two devices tell each other by Bluetooth before they know each other: nobody else can read or change it.

type Bytes = Uint8Array;
type Random = (count: number) => Bytes;
export type KeyPair = { priv: Bytes; pub: string };

const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
/** Names what the keys are for; the same on every device. */
const HKDF_INFO = 'quorvane-meet/v1';
/** The curve's starting point. */
const BASE = Uint8Array.from({ length: KEY_BYTES }, (_, place) => (place ? 0 : 9));

const encoder = new TextEncoder();
export const utf8Length = (text: string): number => encoder.encode(text).length;

/** Null for whatever `toBase64Url` wouldn't have written. */
export function bytesOf(text: string): Bytes | null {
  const bytes = fromBase64Url(text);
  return bytes && toBase64Url(bytes) === text ? bytes : null;
}

/** The library's own `getPublicKey` first works out tables: without a compiler that takes 0.3 s and more. */
export function generateKeyPair(random: Random): KeyPair {
  const priv = random(KEY_BYTES);
  return { priv, pub: toBase64Url(x25519.getSharedSecret(priv, BASE)) };
}

export const isPublicKey = (value: unknown): value is string =>
  typeof value === 'string' && bytesOf(value)?.length === KEY_BYTES;

/** The same for both of them. Null for a peer's key that would make every secret the same. */
export function deriveKey({ priv }: KeyPair, peer: string, salt: string): Bytes | null {
  try {
    const secret = x25519.getSharedSecret(priv, bytesOf(peer) ?? new Uint8Array());
    return hkdf(sha256, secret, encoder.encode(salt), encoder.encode(HKDF_INFO), KEY_BYTES);
  } catch {
    return null;
  }
}

export function seal(key: Bytes, value: object, random: Random): string {
  const nonce = random(NONCE_BYTES);
  const sealed = chacha20poly1305(key, nonce).encrypt(encoder.encode(JSON.stringify(value)));
  const box = new Uint8Array(NONCE_BYTES + sealed.length);
  box.set(nonce);
  box.set(sealed, NONCE_BYTES);
  return toBase64Url(box);
}

/** Null for what was sealed with another key, or changed on its way. */
export function open(key: Bytes, box: string): unknown {
  const bytes = bytesOf(box);
  if (!bytes || bytes.length < NONCE_BYTES + TAG_BYTES) return null;
  try {
    const text = chacha20poly1305(key, bytes.subarray(0, NONCE_BYTES)).decrypt(bytes.subarray(NONCE_BYTES));
    return JSON.parse(new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(text));
  } catch {
    return null;
  }
}

/** Only who knows the key can say it, and it gives nothing of the key away. */
export const proofOf = (key: string, text: string): string =>
  toBase64Url(hmac(sha256, encoder.encode(key), encoder.encode(text)).subarray(0, TAG_BYTES));
