import type { DownloadRecord } from '@/downloads/records';
import { downloadsState, patchRecord, putRecords } from '@/downloads/store';
import { type DownloadEvent, transition } from '@/downloads/transition';

export const all = () => Object.values(downloadsState().records);
export const find = (id: string): DownloadRecord | undefined => downloadsState().records[id];

/** Moves a record on. False when the event meant nothing to it. */
export function apply(id: string, event: DownloadEvent, now = true): boolean {
  const before = find(id);
  return !!before && patchRecord(id, (record) => transition(record, event), now) !== before;
}

/** Moves many records on, with one save. */
export function applyToAll(eventFor: (record: DownloadRecord) => DownloadEvent | null): DownloadRecord[] {
  const changed = all().flatMap((record) => {
    const event = eventFor(record);
    const next = event ? transition(record, event) : record;
    return next === record ? [] : [next];
  });
  putRecords(changed);
  return changed;
}
