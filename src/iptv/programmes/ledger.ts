import { readJson, storage, writeJson } from '@/accounts/stores';
import { isNum, isObject } from '@/basics/guards';
import { iptvFiles } from '../files';
import { without } from '../records';
import { iptvState, placeOf, setIptvState } from '../store';

// When the programme index of each provider was built, and when that failed.

export type IndexLedger = {
  builtAt: number | null;
  /** How far the index reaches. */
  to: number | null;
  failedAt: number | null;
};

export const INDEX_FILE = 'programmes.json';

const keyOf = (id: string) => `iptv.progidx.${placeOf(id)}`;

export function readLedger(id: string): IndexLedger | null {
  const stored = readJson<unknown>(keyOf(id), null);
  if (!isObject(stored)) return null;
  const { builtAt, to, failedAt } = stored;
  return {
    builtAt: isNum(builtAt) ? builtAt : null,
    to: isNum(to) ? to : null,
    failedAt: isNum(failedAt) ? failedAt : null,
  };
}

export function writeLedger(id: string, ledger: IndexLedger | null): void {
  if (ledger) writeJson(keyOf(id), ledger);
  else storage.remove(keyOf(id));
}

/** Providers known to have no index. */
export const noFile = new Set<string>();

export function dropProgrammeIndex(id: string): Promise<void> {
  writeLedger(id, null);
  noFile.delete(placeOf(id));
  const { programmeSlices } = iptvState();
  if (programmeSlices[id]) setIptvState({ programmeSlices: without(programmeSlices, id) });
  return iptvFiles.remove(id, INDEX_FILE);
}
