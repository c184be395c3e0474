import { isObject, parsed } from '@/basics/guards';
import { currentAppState, onAppState } from '@/platform/appState';
import type { KeyValueStore } from '@/platform/kv';
import { sanitizeString } from './sanitise';

// A small log of what the players do, for problem reports. Logging never disturbs its caller.

export type DiagValue = null | boolean | number | string;
export type DiagData = Record<string, DiagValue>;
/** `t` in milliseconds since 1970. */
export type DiagEntry = { t: number; area: string; event: string; data?: DiagData };
type LogStore = Pick<KeyValueStore, 'getString' | 'set'>;

export const DIAG_KEY = 'diag.log.v1';
const DIAG_VERSION = 1;
const DIAG_MAX_ENTRIES = 600;
const DIAG_MAX_SAVED_CHARS = 150_000;
const MAX_DATA = 16;
const SAVE_DELAY_MS = 2000;

const cleanName = (name: string) => name.replace(/[^\w.-]/g, '').slice(0, 24) || '?';

function sanitizeValue(value: unknown): DiagValue {
  if (value === null || typeof value === 'boolean') return value;
  if (typeof value === 'number')
    return Number.isFinite(value) ? Math.round(value * 1000) / 1000 : String(value);
  return typeof value === 'string' ? sanitizeString(value) : `<${typeof value}>`;
}

function sanitizeData(data: Record<string, unknown> | null | undefined): DiagData | undefined {
  const given = Object.entries(data ?? {}).filter(([, value]) => value !== undefined);
  if (!given.length) return undefined;
  return Object.fromEntries(
    given.slice(0, MAX_DATA).map(([name, value]) => [cleanName(name), sanitizeValue(value)]),
  );
}

export function makeEntry(t: number, area: string, event: string, data?: Record<string, unknown>): DiagEntry {
  const clean = sanitizeData(data);
  return {
    t: Number.isFinite(t) ? t : 0,
    area: cleanName(area),
    event: cleanName(event),
    ...(clean && { data: clean }),
  };
}

const appendEntry = (entries: DiagEntry[], entry: DiagEntry, max = DIAG_MAX_ENTRIES): DiagEntry[] => [
  ...(max > 1 ? entries.slice(1 - max) : []),
  entry,
];

export function serializeLog(entries: DiagEntry[], maxChars = DIAG_MAX_SAVED_CHARS): string {
  let kept = entries.slice(-DIAG_MAX_ENTRIES);
  for (;;) {
    const text = JSON.stringify({ v: DIAG_VERSION, entries: kept });
    if (text.length <= maxChars || !kept.length) return text;
    kept = kept.slice(Math.ceil(kept.length / 10));
  }
}

export function parseLog(text: string | null | undefined): DiagEntry[] {
  const saved = parsed(text);
  if (!isObject(saved) || saved.v !== DIAG_VERSION || !Array.isArray(saved.entries)) return [];
  return saved.entries.slice(-DIAG_MAX_ENTRIES).flatMap((entry: unknown) => {
    if (!isObject(entry)) return [];
    const { t, area, event, data } = entry;
    if (typeof t !== 'number' || typeof area !== 'string' || typeof event !== 'string') return [];
    return [makeEntry(t, area, event, isObject(data) ? data : undefined)];
  });
}

let log: DiagEntry[] = [];
let store: LogStore | null = null;
let changed = false;
let pendingSave: ReturnType<typeof setTimeout> | undefined;

export const diagEntries = (): DiagEntry[] => log;

export function diag(area: string, event: string, data?: Record<string, unknown>): void {
  try {
    log = appendEntry(log, makeEntry(Date.now(), area, event, data));
    changed = true;
    if (store && pendingSave === undefined) pendingSave = setTimeout(flushDiag, SAVE_DELAY_MS);
  } catch {
    // the log does without this entry
  }
}

export function flushDiag(): void {
  clearTimeout(pendingSave);
  pendingSave = undefined;
  if (!changed || !store) return;
  changed = false;
  try {
    store.set(DIAG_KEY, serializeLog(log));
  } catch {
    // the next save may work
  }
}

/** Binds the log to its store for good, and follows the app to the background. Gives the end of the latter. */
export function startDiagLog(into: LogStore): () => void {
  if (!store) {
    store = into;
    let saved: DiagEntry[] = [];
    try {
      saved = parseLog(into.getString(DIAG_KEY));
    } catch {
      // starts anew
    }
    log = [...saved, ...log].slice(-DIAG_MAX_ENTRIES);
  }
  diag('app', 'start', { state: currentAppState() });
  return onAppState((state) => {
    diag('app', 'state', { state });
    if (state !== 'active') flushDiag();
  });
}

/** A failure as one line of the log. */
export function logText(failure: unknown): string {
  if (failure instanceof Error) return sanitizeString(`${failure.name}: ${failure.message}`);
  return typeof failure === 'string' ? sanitizeString(failure) : `<${typeof failure}>`;
}

/** Enough of an id to tell two apart. */
export const shortId = (id: string | null | undefined): string | null =>
  id?.replace(/[^a-z\d]/gi, '').slice(0, 8) || null;

export function uriKind(uri: string | null | undefined): 'none' | 'http' | 'file' | 'other' {
  if (!uri) return 'none';
  if (/^https?:/i.test(uri)) return 'http';
  return /^(file:|\/)/i.test(uri) ? 'file' : 'other';
}
