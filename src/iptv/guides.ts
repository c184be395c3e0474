import { IptvError, iptvErrorText } from './errors';
import { iptvFiles } from './files';
import { createGuideOwner, type GuideClaim } from './guideOwner';
import { linesOf, wholeOf } from './longFiles';
import { guideName } from './nowNext';
import { migrateGuide, migrateGuideNames } from './readers';
import { dictionary, type IptvChannel, type IptvProvider, type ProviderSecrets } from './records';
import { readSecrets } from './secrets';
import { EMPTY_DATA, iptvState, providerById, setEntry } from './store';
import { MAX_LIST_BYTES, transport } from './transport';
import { parseXmltv, type XmltvOptions, type XmltvResult } from './xmltv';

// The guides of playlists: downloaded whole, kept for a few hours and for the provider's own channels.

const GUIDE_BACK_MS = 30 * 60_000;
const GUIDE_AHEAD_MS = 6 * 3_600_000;
const PER_CHANNEL = 4;
/** A guide is good while it reaches further than this. */
const GOOD_AHEAD_MS = 3_600_000;

const GUIDE_FILE = 'guide.json';
const NAMES_FILE = 'names.json';

export const guideOwner = createGuideOwner();

/** The guide of a playlist: the one that the user typed, else the one that the playlist names. */
export const m3uGuideUrl = (
  provider: IptvProvider | null,
  { guideUrl, playlistGuideUrl }: ProviderSecrets,
): string | null => (provider?.kind === 'm3u' && (guideUrl || playlistGuideUrl)) || null;

/** Which guide ids are wanted, and the names of the channels that have none. */
export function guideKeepFor(channels: readonly IptvChannel[]): {
  keep: Set<string> | null;
  matchNames: Set<string>;
} {
  const keep = new Set<string>();
  const matchNames = new Set<string>();
  for (const { epgId, name } of channels)
    if (epgId) keep.add(epgId);
    else matchNames.add(guideName(name));
  return { keep: channels.length ? keep : null, matchNames };
}

export const guideWindowOptions = (now: number): Pick<XmltvOptions, 'from' | 'to' | 'maxPerChannel'> => ({
  from: now - GUIDE_BACK_MS,
  to: now + GUIDE_AHEAD_MS,
  maxPerChannel: PER_CHANNEL,
});

/** One from the future was loaded before the clock was set back. */
const reachesOn = (guide: { from: number; to: number } | null | undefined): boolean =>
  !!guide && guide.from <= Date.now() && guide.to - Date.now() > GOOD_AHEAD_MS;

/** Takes over the guide of a provider. The programme index does so: its download holds the guide, too. */
export function claimGuide(id: string, url: string): { current(): boolean; end(failed: boolean): void } {
  return markLoading(id, url, guideOwner.claim(id, url));
}

function markLoading(id: string, url: string, claim: GuideClaim) {
  const before = iptvState().guideStatus[id];
  setEntry('guideStatus', id, 'loading');
  return {
    current: () => claim.current() && m3uGuideUrl(providerById(id), readSecrets(id)) === url,
    end(failed: boolean): void {
      if (claim.current() && iptvState().guideStatus[id] === 'loading') {
        // A guide from before still shows.
        const isBroken = failed || before === 'error';
        setEntry('guideStatus', id, before === 'ready' ? 'ready' : isBroken ? 'error' : 'idle');
      }
      claim.end();
    },
  };
}

/** Half a guide takes no whole one's place. */
export async function saveGuideResult(
  id: string,
  { guide, names, isWhole }: XmltvResult,
  matchNames: ReadonlySet<string>,
): Promise<void> {
  if (!isWhole && reachesOn(iptvState().guides[id])) return;
  const guideNames = dictionary<string>();
  for (const name of matchNames) {
    const guideId = names.get(name);
    if (guideId) guideNames[name] = guideId;
  }
  setEntry('guides', id, guide);
  setEntry('guideNames', id, guideNames);
  setEntry('guideStatus', id, 'ready');
  // A guide that wasn't saved is downloaded again at the next start.
  const { channels, ...window } = guide;
  await Promise.allSettled([
    iptvFiles.writePieces(id, GUIDE_FILE, linesOf(window, 'channels', channels)),
    iptvFiles.write(id, NAMES_FILE, JSON.stringify(guideNames)),
  ]);
}

/** When guides were too long, or damaged: they aren't downloaded again each time that Live TV shows. */
const useless = new Map<string, number>();
const USELESS_FOR_MS = 3_600_000;
const isUseless = (url: string) => Math.abs(Date.now() - (useless.get(url) ?? 0)) < USELESS_FOR_MS;

/** A new guide is wanted, of which only the list tells what to keep. */
export const wantsList = (id: string): boolean =>
  !!m3uGuideUrl(providerById(id), readSecrets(id)) && !reachesOn(iptvState().guides[id]);

/** Never fails. Unless forced, a guide that still reaches far enough stays, and without its list none is downloaded. */
export async function loadGuide(id: string, forced: boolean): Promise<void> {
  const url = m3uGuideUrl(providerById(id), readSecrets(id));
  if (!url || (!forced && (isUseless(url) || reachesOn(iptvState().guides[id])))) return;
  const answer = guideOwner.request(id, url);
  if (answer.kind === 'start') return startGuide(id, url, forced, answer.claim);
  await answer.done;
  if (answer.kind === 'wait') await loadGuide(id, forced);
}

async function startGuide(id: string, url: string, forced: boolean, claim: GuideClaim): Promise<void> {
  const load = markLoading(id, url, claim);
  let failed = false;
  try {
    if (!forced && !iptvState().guides[id] && (await showSavedGuide(id, load.current))) return;
    const hasList = iptvState().data[id]?.status === 'ready';
    if (load.current() && (forced || hasList)) await downloadGuide(id, url, load.current);
  } catch (failure) {
    if (!(failure instanceof IptvError) || failure.kind === 'tooLarge') useless.set(url, Date.now());
    failed = load.current();
    if (failed) console.warn('[iptv] guide failed:', iptvErrorText(failure));
  } finally {
    load.end(failed);
  }
}

async function showSavedGuide(id: string, isCurrent: () => boolean): Promise<boolean> {
  const [guide, names] = await Promise.all([
    wholeOf(iptvFiles.pieces(id, GUIDE_FILE)),
    iptvFiles.read(id, NAMES_FILE),
  ]);
  const saved = migrateGuide(guide);
  if (!isCurrent() || !saved || !reachesOn(saved)) return false;
  try {
    const guideNames = migrateGuideNames(JSON.parse(names ?? 'null'));
    setEntry('guides', id, saved);
    setEntry('guideNames', id, guideNames);
    setEntry('guideStatus', id, 'ready');
    return true;
  } catch {
    return false;
  }
}

async function downloadGuide(id: string, url: string, isCurrent: () => boolean): Promise<void> {
  const { status, channels } = iptvState().data[id] ?? EMPTY_DATA;
  const { keep, matchNames } = guideKeepFor(status === 'ready' ? channels : []);
  const userAgent = providerById(id)?.userAgent;
  const result = await parseXmltv(transport.text(url, { userAgent, maxBytes: MAX_LIST_BYTES }), {
    ...guideWindowOptions(Date.now()),
    keep,
    matchNames,
  });
  if (!result.looksLikeXmltv) throw new IptvError('notXmltv');
  useless.delete(url);
  if (isCurrent()) await saveGuideResult(id, result, matchNames);
}
