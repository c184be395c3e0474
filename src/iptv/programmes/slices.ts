import { iptvFiles } from '../files';
import { iptvState, placeOf, providerById, setEntry } from '../store';
import { INDEX_FILE, noFile } from './ledger';
import { migrateProgrammeIndex, type ProgrammeIndex, sliceIndex } from './programmeIndex';
import { ON_NOW_AHEAD_MS } from './search';

// The next hours of each index are kept in the memory for searching.

const SLICE_MS = 3 * 3_600_000;
const SLICE_RENEW_MS = ON_NOW_AHEAD_MS + 10 * 60_000;

export const programmeIndexEnabled = (): boolean => iptvFiles.persistent();

export function setSlice(id: string, index: ProgrammeIndex, time: number): void {
  const to = time + SLICE_MS;
  setEntry('programmeSlices', id, { from: time, to, programmes: sliceIndex(index, time, to) });
}

let loading: Promise<void> | null = null;

/** Loads the slices that are missing or nearly over. */
export function ensureSlices(time = Date.now()): Promise<void> {
  loading ??= loadSlices(time).finally(() => {
    loading = null;
  });
  return loading;
}

async function loadSlices(time: number): Promise<void> {
  if (!programmeIndexEnabled()) return;
  const { scope, providers } = iptvState();
  for (const id of providers.order) {
    const slice = iptvState().programmeSlices[id];
    const isGood = slice && slice.from <= time && slice.to - time > SLICE_RENEW_MS;
    if (isGood || noFile.has(placeOf(id))) continue;
    const index = await readIndex(id);
    if (scope !== iptvState().scope) return;
    if (!index) noFile.add(placeOf(id));
    else if (providerById(id)) setSlice(id, index, time);
  }
}

async function readIndex(id: string): Promise<ProgrammeIndex | null> {
  try {
    return migrateProgrammeIndex(JSON.parse((await iptvFiles.read(id, INDEX_FILE)) ?? 'null'));
  } catch {
    return null;
  }
}
