const VERSION = /^v?(\d+)\.(\d+)\.(\d+)(?:-([\dA-Za-z.-]+))?(?:\+[\dA-Za-z.-]+)?$/;

const partsOf = (text: string) => VERSION.exec(text.trim());

export const isVersion = (text: string): boolean => partsOf(text) !== null;

type Order = -1 | 0 | 1;
const order = <T>(a: T, b: T): Order => (a < b ? -1 : a > b ? 1 : 0);

function compareIdentifiers(a: string, b: string): Order {
  const [isNumber, otherIsNumber] = [a, b].map((it) => /^\d+$/.test(it));
  if (isNumber && otherIsNumber) return order(Number(a), Number(b));
  if (isNumber !== otherIsNumber) return isNumber ? -1 : 1;
  return order(a, b);
}

function comparePreReleases(a: string | undefined, b: string | undefined): Order {
  if (a === undefined || b === undefined) return order(a === undefined, b === undefined);
  const [own, other] = [a.split('.'), b.split('.')];
  for (const [at, identifier] of own.entries()) {
    if (at >= other.length) return 1;
    const result = compareIdentifiers(identifier, other[at] ?? '');
    if (result) return result;
  }
  return order(own.length, other.length);
}

/** By the rules of semantic versioning. A version ranks above a text that is none. */
export function compareVersions(a: string, b: string): Order {
  const [own, other] = [partsOf(a), partsOf(b)];
  if (!own || !other) return order(!!own, !!other);
  for (const at of [1, 2, 3]) {
    const result = order(Number(own[at]), Number(other[at]));
    if (result) return result;
  }
  return comparePreReleases(own[4], other[4]);
}

export const isNewer = (a: string, b: string): boolean => compareVersions(a, b) === 1;

// What is new, in a few plain lines

const NOTES_MAX = 12;
/** More than that show only when asked for. */
export const NOTES_INLINE_MAX = 4;
const LINE_MAX = 140;

const ONLY_NAMES_THE_RELEASE = /^Quorvane\s*v?\d[\w.+-]*$/i;

export const cutText = (text: string, max: number): string =>
  text.length > max ? `${text.slice(0, max - 1).trimEnd()}…` : text;

const withoutMarks = (line: string) =>
  line
    .replace(/^(?:[-*+•]|\d{1,2}[.)])(?:\s+|$)/, '')
    .replace(/\*\*(.+?)\*\*/g, '$1')
    .replace(/`(.+?)`/g, '$1')
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .trim();

export function parseReleaseNotes(notes: string | null): string[] {
  const text = notes?.trim() ?? '';
  if (ONLY_NAMES_THE_RELEASE.test(text)) return [];
  return text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter((line) => !/^#{1,6}(?:\s|$)/.test(line))
    .map(withoutMarks)
    .filter(Boolean)
    .slice(0, NOTES_MAX)
    .map((line) => cutText(line, LINE_MAX));
}

// How far a download is

const megabytes = (bytes: number) => `${(bytes / 1e6).toFixed(1)} MB`;

export const progressLabel = (done: number, total: number): string =>
  total > 0 ? `${megabytes(Math.min(done, total))} of ${megabytes(total)}` : megabytes(done);

export const progressFraction = (done: number, total: number): number =>
  total > 0 ? Math.min(1, Math.max(0, done / total)) : 0;
