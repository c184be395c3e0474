import type { BaseItemDto, UserItemDataDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { AccountScope } from '@/accounts/book';

// Times are in ms since the epoch, positions and lengths in ticks of 10,000,000 a second.

export type PlayedProgressEntry = {
  serverId: string;
  userId: string;
  itemId: string;
  /** 0 when played. */
  positionTicks: number;
  runTimeTicks: number | null;
  played: boolean;
  /** When it happened on the device. */
  at: number;
  /** Failed sends so far. */
  attempts: number;
  nextTryAt: number;
  /** Ids of the series, season or album that it belongs to: marking one of these marks it too. */
  folders?: string[];
  /** Of an item that the server took for unplayed: when that was last played, 0 for never. */
  unplayedDate?: number;
};

export type ProgressEvent = Pick<
  PlayedProgressEntry,
  'serverId' | 'userId' | 'itemId' | 'positionTicks' | 'at' | 'folders' | 'unplayedDate'
> & { runTimeTicks?: number | null; played?: boolean };

type Identity = Pick<PlayedProgressEntry, 'serverId' | 'userId' | 'itemId'>;
type Entries = readonly PlayedProgressEntry[];

export const OUTBOX_SCHEMA_VERSION = 1;

/** After so long a request has arrived, or is lost. */
export const ON_ITS_WAY_MS = 30_000;

const PLAYED_FRACTION = 0.9;
/** The server, too, takes less than this for a look and keeps no place. */
const STARTED_FRACTION = 0.05;
/** Reports still come for a moment after the end of an item. */
const AFTER_END_MS = 60_000;

/** There is one entry at most for each. */
export const keyOf = ({ serverId, userId, itemId }: Identity): string => `${serverId}|${userId}|${itemId}`;

export const isPlayedAt = (positionTicks: number, runTimeTicks: number | null | undefined): boolean =>
  !!runTimeTicks && runTimeTicks > 0 && positionTicks >= runTimeTicks * PLAYED_FRACTION;

export const isOnlyALook = ({ played, positionTicks, runTimeTicks }: PlayedProgressEntry): boolean =>
  !played && runTimeTicks !== null && positionTicks < runTimeTicks * STARTED_FRACTION;

export const isLater = (date: string | null | undefined, at: number): boolean =>
  !!date && Date.parse(date) > at;

/** Whether the server knows of something later, such as the same film on another device. */
export function isOutdated(
  { at, positionTicks, runTimeTicks, played, unplayedDate }: PlayedProgressEntry,
  { LastPlayedDate, Played, PlaybackPositionTicks = 0 }: Partial<UserItemDataDto> = {},
): boolean {
  // A mark that is set by hand leaves the date as it was: nobody knows when that happened, and it stays.
  const isMarked = Played && unplayedDate !== undefined && !isLater(LastPlayedDate, unplayedDate);
  if (isMarked && !played) return true;
  if (!isLater(LastPlayedDate, at)) return false;
  // The start of just this visit may reach a slow server after the place was kept. It leaves the old place as it is.
  // A film with more files isn't over at the end of its first, whatever the server made of that.
  const goesOn = !played && isPlayedAt(positionTicks, runTimeTicks);
  const isFurther = (Played && !goesOn) || (!played && PlaybackPositionTicks > positionTicks);
  return isFurther || isLater(LastPlayedDate, at + ON_ITS_WAY_MS);
}

const userDataOf = ({
  positionTicks,
  runTimeTicks,
  played,
  at,
}: Pick<
  PlayedProgressEntry,
  'positionTicks' | 'runTimeTicks' | 'played' | 'at'
>): Partial<UserItemDataDto> => ({
  PlaybackPositionTicks: positionTicks,
  PlayedPercentage: played || !runTimeTicks ? undefined : (100 * positionTicks) / runTimeTicks,
  Played: played,
  LastPlayedDate: new Date(at).toISOString(),
});

/** The item with its user's place in it. */
export const withPlace = <T extends BaseItemDto>(item: T, entry: PlayedProgressEntry): T => ({
  ...item,
  UserData: { ...item.UserData, ...userDataOf(entry) } as UserItemDataDto,
});

/** What the server makes of an item that was left there. */
export function userDataAt(positionTicks: number, runTimeTicks: number | null, at: number) {
  const played = isPlayedAt(positionTicks, runTimeTicks);
  const isStarted = !played && positionTicks >= (runTimeTicks ?? 0) * STARTED_FRACTION;
  return userDataOf({ positionTicks: isStarted ? positionTicks : 0, runTimeTicks, played, at });
}

/** Adds what just happened. Only the newest state of an item waits. */
export function record(entries: Entries, event: ProgressEvent, nextTryAt = 0): Entries {
  const { serverId, userId, itemId, at, runTimeTicks = null } = event;
  const played = event.played ?? isPlayedAt(event.positionTicks, runTimeTicks);
  const key = keyOf(event);
  const known = entries.find((entry) => keyOf(entry) === key);
  if (known && known.at > at) return entries;
  if (known?.played && !played && at - known.at < AFTER_END_MS) return entries;
  const positionTicks = played ? 0 : Math.max(0, Math.round(event.positionTicks));
  const entry = {
    serverId,
    userId,
    itemId,
    positionTicks,
    runTimeTicks,
    played,
    at,
    attempts: 0,
    nextTryAt,
    folders: event.folders,
    unplayedDate: event.unplayedDate,
  };
  return [...entries.filter((it) => it !== known), entry];
}

// Sending

const LONGEST_WAIT_MS = 3_600_000;
const backoffMs = (attempts: number): number =>
  Math.min(LONGEST_WAIT_MS, 30_000 * 4 ** Math.max(0, attempts - 1));

/** Nothing waits longer: then the clock was set back. */
const isDue = ({ nextTryAt }: PlayedProgressEntry, now: number) =>
  nextTryAt <= now || nextTryAt > now + LONGEST_WAIT_MS;

const isOf = (entry: AccountScope, account: AccountScope) =>
  entry.serverId === account.serverId && entry.userId === account.userId;

/** What may be sent now, the oldest first. */
export const due = (entries: Entries, now: number, account?: AccountScope): PlayedProgressEntry[] =>
  entries
    .filter((entry) => isDue(entry, now) && (!account || isOf(entry, account)))
    .sort((a, b) => a.at - b.at);

export const isSame = (a: PlayedProgressEntry, b: PlayedProgressEntry) =>
  a.at === b.at && keyOf(a) === keyOf(b);

/** An entry that was replaced while it was sent stays. */
const markSent = (entries: Entries, entry: PlayedProgressEntry): Entries =>
  entries.filter((it) => !isSame(it, entry));

/** All that failed before may be sent now. */
export const wake = (entries: Entries): Entries =>
  entries.map((it) => (it.attempts ? { ...it, nextTryAt: 0 } : it));

export const markFailed = (entries: Entries, entry: PlayedProgressEntry, now: number): Entries =>
  entries.map((it) => {
    if (!isSame(it, entry)) return it;
    const attempts = it.attempts + 1;
    return { ...it, attempts, nextTryAt: now + backoffMs(attempts) };
  });

/** The account that has waited longest comes first. */
export function pendingAccounts(entries: Entries): AccountScope[] {
  const accounts: AccountScope[] = [];
  for (const { serverId, userId } of [...entries].sort((a, b) => a.at - b.at))
    if (!accounts.some((it) => isOf(it, { serverId, userId }))) accounts.push({ serverId, userId });
  return accounts;
}

export type OutboxStore = { read(): Entries; write(entries: Entries): void };

export type OutboxTransport = {
  /** False when there was nothing to tell the server. */
  send(entry: PlayedProgressEntry): Promise<boolean>;
};

export type FlushOptions = {
  now: () => number;
  /** Without a connection nothing was tried: the entry stays as it is. */
  isOffline: (error: unknown) => boolean;
};

/** Sends what is due for one account, up to the first failure. The store may change meanwhile. */
export async function flush(
  store: OutboxStore,
  transport: OutboxTransport,
  { now, isOffline, scope }: FlushOptions & { scope: AccountScope },
): Promise<number> {
  let sent = 0;
  for (const entry of due(store.read(), now(), scope)) {
    try {
      if (!isOnlyALook(entry) && (await transport.send(entry))) sent++;
    } catch (error) {
      if (!isOffline(error)) store.write(markFailed(store.read(), entry, now()));
      break;
    }
    store.write(markSent(store.read(), entry));
  }
  return sent;
}

export type FlushResult = { account: AccountScope; sent: number };

export async function flushByAccount(
  store: OutboxStore,
  transportFor: (account: AccountScope) => Promise<OutboxTransport | null>,
  options: FlushOptions,
): Promise<FlushResult[]> {
  const results: FlushResult[] = [];
  for (const account of pendingAccounts(store.read())) {
    if (!due(store.read(), options.now(), account).length) continue;
    const transport = await transportFor(account);
    if (transport)
      results.push({ account, sent: await flush(store, transport, { ...options, scope: account }) });
  }
  return results;
}

// Loading

type Stored = Partial<PlayedProgressEntry> | null;

/** Damaged entries are left out; the others stay. */
export function migrateOutbox(stored: unknown): PlayedProgressEntry[] {
  const outbox = stored as { schemaVersion?: unknown; entries?: unknown } | null;
  if (outbox?.schemaVersion !== OUTBOX_SCHEMA_VERSION || !Array.isArray(outbox.entries)) return [];
  return outbox.entries
    .filter(
      (it: Stored) =>
        typeof it?.itemId === 'string' &&
        typeof it.serverId === 'string' &&
        typeof it.positionTicks === 'number',
    )
    .map((it: PlayedProgressEntry) => ({
      ...it,
      at: it.at ?? 0,
      attempts: it.attempts ?? 0,
      nextTryAt: it.nextTryAt ?? 0,
    }));
}
