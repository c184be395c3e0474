import type { UpdateOffer } from './machine';
import { isVersion, parseReleaseNotes } from './versions';

const FEED_TIMEOUT_MS = 15_000;

export const feedUrl = (host: string): string => `${host}/quorvane/android-tv/latest.json`;

export type TvReleaseFeed = {
  versionName: string;
  versionCode: number;
  url: string;
  /** Lower case. */
  sha256: string;
  size: number;
  notes: string | null;
  date: string | null;
  /** Older ones have to update. */
  minVersionCode: number | null;
};

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) > 0;

function absolute(url: string, feedAddress: string): string {
  try {
    return new URL(url, feedAddress).href;
  } catch {
    throw new Error('The download address is not valid.');
  }
}

/** Says of a feed that can't be used what is wrong with it. */
export function parseTvFeed(document: unknown, feedAddress: string): TvReleaseFeed {
  const demand = (holds: unknown, fault: string) => {
    if (!holds) throw new Error(`The update feed ${fault}.`);
  };
  demand(typeof document === 'object' && document && !Array.isArray(document), 'is not valid');
  const feed = document as Record<string, unknown>;
  const versionName = textOf(feed.versionName).trim();
  demand(isVersion(versionName), 'has no valid version');
  demand(isCount(feed.versionCode), 'has no valid build number');
  demand(textOf(feed.url).trim(), 'has no download address');
  const url = absolute(textOf(feed.url).trim(), feedAddress);
  if (!url.startsWith('https://')) throw new Error('The download address must use HTTPS.');
  const sha256 = textOf(feed.sha256).trim().toLowerCase();
  demand(/^[\da-f]{64}$/.test(sha256), 'has no valid checksum');
  demand(isCount(feed.size), 'has no valid size');
  const minVersionCode = feed.minVersionCode ?? null;
  demand(minVersionCode === null || isCount(minVersionCode), 'has a bad minVersionCode');
  return {
    versionName,
    versionCode: feed.versionCode as number,
    url,
    sha256,
    size: feed.size as number,
    notes: textOf(feed.notes) || null,
    date: textOf(feed.pub_date) || null,
    minVersionCode: minVersionCode as number | null,
  };
}

export const tvOffer = (feed: TvReleaseFeed, currentCode: number | null): UpdateOffer => ({
  version: feed.versionName,
  notes: parseReleaseNotes(feed.notes),
  date: feed.date,
  build: feed.versionCode,
  required: feed.minVersionCode !== null && currentCode !== null && currentCode < feed.minVersionCode,
});

/** The feed's text goes into a file's name. */
export const tvApkName = ({ versionName, versionCode }: TvReleaseFeed): string =>
  `quorvane-tv-${versionName.replace(/[^\dA-Za-z.-]/g, '_')}-${versionCode}.apk`;

export async function readFeed(address: string, ask: typeof fetch): Promise<TvReleaseFeed> {
  const abort = new AbortController();
  const limit = setTimeout(() => abort.abort(), FEED_TIMEOUT_MS);
  try {
    const answer = await ask(address, { headers: { 'Cache-Control': 'no-cache' }, signal: abort.signal });
    if (!answer.ok) throw new Error(`The update server answered ${answer.status}.`);
    return parseTvFeed(await answer.json().catch(() => null), address);
  } catch (failure) {
    throw abort.signal.aborted ? new Error('The update server did not answer.') : failure;
  } finally {
    clearTimeout(limit);
  }
}
