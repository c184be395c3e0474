import { useSessionStore } from '@/accounts/session';
import { wait } from '@/basics/wait';
import { createSerialRunner } from '@/net/gates';
import { onAppState } from '@/platform/appState';
import { isTV } from '@/platform/device';
import { readNetwork } from '@/platform/network';
import { bindSession } from '../binding';
import { channelsWhenLoaded } from '../channels';
import { IptvError, iptvErrorText } from '../errors';
import { iptvFiles } from '../files';
import { claimGuide, guideKeepFor, guideWindowOptions, m3uGuideUrl, saveGuideResult } from '../guides';
import { channelHolds } from '../holds';
import { linesOf } from '../longFiles';
import { readSecrets, xtreamLogin } from '../secrets';
import { iptvState, placeOf, providerById, useIptvStore } from '../store';
import { MAX_LIST_BYTES, transport } from '../transport';
import { parseXmltv } from '../xmltv';
import { xtreamGuideUrl } from '../xtream';
import { INDEX_FILE, type IndexLedger, noFile, readLedger, writeLedger } from './ledger';
import { ProgrammeIndexBuilder } from './programmeIndex';
import { loadSlice, programmeIndexEnabled } from './slices';

// Builds the programme index of each provider about once a day, when nothing else is going on.

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const INDEX_BACK_MS = HOUR / 2;
const INDEX_KEEP_MS = 48 * HOUR;
const RETRY_AFTER_FAIL_MS = 12 * HOUR;
const MIN_REBUILD_GAP_MS = 20 * HOUR;
const HORIZON_MS = 24 * HOUR;
export const LAUNCH_DELAY_MS = 45_000;
const IDLE_LIMIT_MS = 10_000;

export function needsIndexRefresh(ledger: IndexLedger | null, now: number): boolean {
  if (!ledger) return true;
  const { builtAt, to, failedAt } = ledger;
  if (failedAt !== null && failedAt <= now && now - failedAt < RETRY_AFTER_FAIL_MS) return false;
  // A clock that was set back makes it due as well.
  if (builtAt === null || to === null || builtAt > now) return true;
  return now - builtAt >= MIN_REBUILD_GAP_MS && to < now + HORIZON_MS;
}

function guideUrlOf(id: string): string | null {
  const provider = providerById(id);
  const secrets = readSecrets(id);
  const login = provider && xtreamLogin(provider, secrets);
  return login ? xtreamGuideUrl(login) : m3uGuideUrl(provider, secrets);
}

/** Guides are large: phones load them over Wi-Fi or a cable only. */
const mayDownload = async (): Promise<boolean> =>
  isTV ||
  readNetwork().then(
    ({ type }) => type === 'wifi' || type === 'ethernet',
    () => false,
  );

const runner = createSerialRunner(async () => {
  if (!programmeIndexEnabled()) return;
  bindSession();
  const now = Date.now();
  for (const id of iptvState().providers.order) {
    const url = needsIndexRefresh(readLedger(id), now) && guideUrlOf(id);
    if (!url) continue;
    if (!(await mayDownload())) break;
    await buildIndex(id, url, now);
  }
  channelHolds.idle();
});

async function buildIndex(id: string, url: string, now: number): Promise<void> {
  const { scope } = iptvState();
  const provider = providerById(id);
  const prior = readLedger(id);
  const claim = provider?.kind === 'm3u' ? claimGuide(id, url) : null;
  const isCurrent = () => scope === iptvState().scope && guideUrlOf(id) === url;
  const attempt: IndexLedger = { builtAt: prior?.builtAt ?? null, to: prior?.to ?? null, failedAt: now };
  let isNoted = false;
  let isSaved = false;
  let failed = false;
  try {
    const channels = await channelsWhenLoaded(id);
    if (!channels.length || !isCurrent()) return;
    const { keep, matchNames } = guideKeepFor(channels);
    // Written before the download: if it takes the app down, it isn't tried again at once.
    writeLedger(id, attempt);
    isNoted = true;
    // It counts in minutes from here: only from a full one on do programmes come back as they were.
    const from = now - INDEX_BACK_MS - (now % MINUTE);
    const collect = new ProgrammeIndexBuilder(id, from, now + INDEX_KEEP_MS);
    const shown = claim ? guideWindowOptions(now) : { from: 0, to: 0, maxPerChannel: 0 };
    const options = { userAgent: provider?.userAgent, maxBytes: MAX_LIST_BYTES };
    const result = await parseXmltv(transport.text(url, options), { ...shown, keep, matchNames, collect });
    if (!result.looksLikeXmltv) throw new IptvError('notXmltv');
    if (!result.isWhole && (prior?.to ?? 0) > now) throw new IptvError('network');
    await wait();
    const { channels: programmes, ...index } = collect.build(now);
    if (!Object.keys(programmes).length) throw new IptvError('empty');
    await wait();
    if (!isCurrent()) return;
    if (claim?.current()) await saveGuideResult(id, result, matchNames);
    if (!isCurrent()) return;
    await iptvFiles.writePieces(id, INDEX_FILE, linesOf(index, 'channels', programmes));
    if (!isCurrent()) return;
    isSaved = true;
    writeLedger(id, { builtAt: now, to: index.to, failedAt: null });
    noFile.delete(placeOf(id));
    await loadSlice(id, now);
  } catch (failure) {
    failed = isCurrent();
    if (failed) console.warn('[iptv] programme index failed:', iptvErrorText(failure));
  } finally {
    // The guide is another one now, or gone: this attempt says nothing about it.
    if (isNoted && !isSaved && !isCurrent()) takeBack(id, attempt, prior);
    claim?.end(failed);
  }
}

function takeBack(id: string, attempt: IndexLedger, prior: IndexLedger | null): void {
  if (JSON.stringify(readLedger(id)) === JSON.stringify(attempt)) writeLedger(id, prior);
}

/** By a clock that nobody sets. */
let startedAt: number | null = null;
let isPlanned = false;

const whenIdle = (run: () => void) =>
  typeof requestIdleCallback === 'function' ? requestIdleCallback(run, { timeout: IDLE_LIMIT_MS }) : run();

function refreshSoon(): void {
  if (startedAt === null || isPlanned || !programmeIndexEnabled()) return;
  isPlanned = true;
  setTimeout(
    () =>
      whenIdle(() => {
        isPlanned = false;
        void runner.request();
      }),
    Math.max(0, startedAt + LAUNCH_DELAY_MS - performance.now()),
  );
}

/** Starts once and for good. */
export function startProgrammeIndex(): void {
  if (startedAt !== null || !programmeIndexEnabled()) return;
  startedAt = performance.now();
  refreshSoon();
  onAppState((state) => {
    if (state === 'active') refreshSoon();
  });
  useSessionStore.subscribe(({ session }, { session: before }) => {
    if (session?.userId !== before?.userId || session?.serverId !== before?.serverId) refreshSoon();
  });
  useIptvStore.subscribe((state, before) => {
    const isNew = state.providers !== before.providers;
    if (state.scope !== before.scope) refreshSoon();
    else if (isNew && state.providers.order.some((id) => !before.providers.order.includes(id))) refreshSoon();
  });
}
