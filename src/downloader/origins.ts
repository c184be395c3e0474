import type { DownloadRecord } from '@/downloads/records';
import type { Prepared } from './prepare';
import { serverOrigin } from './serverOrigin';

/** The file is still being made there. `retryAfter` in seconds. */
export type Later = { progress: number | null; retryAfter: number | null };

/** Where downloads of one kind come from. The queue, the transfers and the files are the same for all. */
export interface Origin {
  /** Whether somebody is signed in who may fetch it. Until then it waits. */
  isOwned(record: DownloadRecord): boolean;
  isCutOff(record: DownloadRecord): boolean;
  /** Whether a transfer that was begun at an address may go on there. */
  isAt(url: string, record: DownloadRecord): boolean;
  /**
   * Finds out what to fetch, at each start. Null when there is nothing to fetch any more. Throws a `Refusal` to say why not in
   * its own words. `onMoved` is for a record that stands under another id from then on.
   */
  prepare(record: DownloadRecord, onMoved: (id: string) => void): Promise<Prepared | Later | null>;
  /** Brings what lies beside the finished file, and gives what the record is to know of it. */
  extras(record: DownloadRecord): Promise<Partial<DownloadRecord>>;
}

type Kind = DownloadRecord['source']['kind'];
const origins: Partial<Record<Kind, Origin>> = { jellyfin: serverOrigin };

export const installOrigin = (kind: Kind, origin: Origin): void => {
  origins[kind] = origin;
};

/** None while that kind isn't there: such downloads wait, too. */
export const originOf = ({ source }: DownloadRecord): Origin | undefined => origins[source.kind];
export const isOwned = (record: DownloadRecord): boolean => originOf(record)?.isOwned(record) ?? false;
export const isCutOff = (record: DownloadRecord): boolean => originOf(record)?.isCutOff(record) ?? false;
