import type { AccountScope } from '@/accounts/book';
import { readJson, storage } from '@/accounts/stores';
import { isObject } from '@/basics/guards';
import { keep } from '@/settings/keep';

// What a server was last told to be playing here, until it has heard of the stop. Of a player that went without a word it
// believes for minutes that it plays on, and then stores the place to which it counted by itself.

type Told = AccountScope & { itemId: string };

const KEY = 'playback.told.v1';

/** What plays by now: its stop is still to come. */
let current: string | null = null;

function told(): Told | null {
  const stored = readJson<unknown>(KEY, null);
  const isWhole =
    isObject(stored) && [stored.serverId, stored.userId, stored.itemId].every((it) => typeof it === 'string');
  return isWhole ? (stored as Told) : null;
}

export function noteTold({ serverId, userId }: AccountScope, itemId: string): void {
  current = itemId;
  keep(KEY, { serverId, userId, itemId });
}

export function noteLeft(itemId: string): void {
  if (current === itemId) current = null;
}

export function forgetTold(itemId: string): void {
  noteLeft(itemId);
  if (told()?.itemId === itemId) storage.remove(KEY);
}

/** Null while it plays. */
export const leftPlaying = (): Told | null => (current === null ? told() : null);
