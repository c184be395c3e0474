import { readJson } from '@/accounts/stores';
import { isNum, isObject } from '@/basics/guards';
import { createSerialRunner } from '@/net/gates';
import { keep } from '@/settings/keep';
import { refreshAfterWatching } from '../refreshes';
import { extensionsState } from '../store';
import { type PendingReport, sendReport } from './reports';

// What was watched of downloads while their extension couldn't be reached waits here, by account.

const KEY = 'extensions.reports';
const VERSION = 1;
const MAX_AGE_MS = 30 * 24 * 3_600_000;
/** So far ahead a clock may have been. */
const MAX_AHEAD_MS = 60_000;
const MAX_ACCOUNTS = 20;
const MAX_PER_ACCOUNT = 100;

type Waiting = Record<string, PendingReport[]>;

function readPending(value: unknown): PendingReport[] {
  if (!isObject(value) || !isObject(value.body)) return [];
  const { extId, url, at, body } = value;
  const isWhole =
    typeof extId === 'string' &&
    extId &&
    typeof url === 'string' &&
    /^https?:\/\//i.test(url) &&
    isNum(at) &&
    typeof body.event === 'string' &&
    typeof body.mediaId === 'string' &&
    isNum(body.position);
  return isWhole ? [value as PendingReport] : [];
}

/** The newest reports of the accounts that were used last. */
export function prune(waiting: Waiting, now: number): Waiting {
  const fresh = ({ at }: PendingReport) => now - at <= MAX_AGE_MS && at <= now + MAX_AHEAD_MS;
  const newest = (reports: readonly PendingReport[]) => reports.at(-1)?.at ?? 0;
  const accounts = Object.entries(waiting)
    .map(([account, reports]) => [account, reports.filter(fresh).sort((a, b) => a.at - b.at)] as const)
    .filter(([, reports]) => reports.length)
    .sort(([, a], [, b]) => newest(b) - newest(a))
    .slice(0, MAX_ACCOUNTS);
  return Object.fromEntries(accounts.map(([account, reports]) => [account, reports.slice(-MAX_PER_ACCOUNT)]));
}

function read(): Waiting {
  const stored = readJson<unknown>(KEY, null);
  if (!isObject(stored) || stored.version !== VERSION || !isObject(stored.accounts)) return {};
  const accounts = Object.entries(stored.accounts).map(([account, reports]) => [
    account,
    Array.isArray(reports) ? reports.flatMap(readPending) : [],
  ]);
  return prune(Object.fromEntries(accounts), Date.now());
}

const write = (waiting: Waiting): void =>
  keep(KEY, { version: VERSION, accounts: prune(waiting, Date.now()) });

export function queueReport(account: string, report: Omit<PendingReport, 'at'>): void {
  const waiting = read();
  write({ ...waiting, [account]: [...(waiting[account] ?? []), { ...report, at: Date.now() }] });
}

const pendingReports = (account: string): readonly PendingReport[] => read()[account] ?? [];

/** In order for each extension: one that doesn't answer holds back its own reports only. Gives those that arrived. */
export async function replay(
  reports: readonly PendingReport[],
  send: (report: PendingReport) => Promise<boolean>,
): Promise<PendingReport[]> {
  const silent = new Set<string>();
  const arrived: PendingReport[] = [];
  for (const report of reports) {
    if (silent.has(report.extId)) continue;
    if (await send(report).catch(() => false)) arrived.push(report);
    else silent.add(report.extId);
  }
  return arrived;
}

const isSame = (a: PendingReport, b: PendingReport): boolean =>
  a.at === b.at && a.extId === b.extId && a.body.mediaId === b.body.mediaId && a.body.event === b.body.event;

const runner = createSerialRunner(async () => {
  const { account } = extensionsState();
  const reports = account ? pendingReports(account) : [];
  if (!account || !reports.length) return;
  const arrived = await replay(reports, (report) => sendReport(account, report));
  // Others may have come meanwhile.
  const waiting = read();
  const left = (waiting[account] ?? []).filter((report) => !arrived.some((sent) => isSame(sent, report)));
  write({ ...waiting, [account]: left });
  for (const extId of new Set(arrived.map((report) => report.extId))) void refreshAfterWatching(extId);
});

/** Sends what the extensions of the signed-in account are still to be told. */
export const flushExtensionReports = (): Promise<void> => runner.request().catch(() => {});
