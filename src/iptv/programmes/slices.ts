import { iptvFiles } from '../files';
import { partsOf } from '../longFiles';
import type { ProgrammeSlice, SlicedProgramme } from '../records';
import { iptvState, placeOf, providerById, setEntry } from '../store';
import { INDEX_FILE, noFile } from './ledger';
import { migrateProgrammeIndex, sliceIndex } from './programmeIndex';
import { ON_NOW_AHEAD_MS } from './search';

// The next hours of each index are kept in the memory for searching.

const SLICE_MS = 3 * 3_600_000;
const SLICE_RENEW_MS = ON_NOW_AHEAD_MS + 10 * 60_000;

export const programmeIndexEnabled = (): boolean => iptvFiles.persistent();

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
  for (const id of iptvState().providers.order) {
    const slice = iptvState().programmeSlices[id];
    const isGood = slice && slice.from <= time && slice.to - time > SLICE_RENEW_MS;
    if (!isGood && !noFile.has(placeOf(id))) await loadSlice(id, time);
  }
}

/** Cuts a provider's slice anew. */
export async function loadSlice(id: string, time: number): Promise<void> {
  const { scope } = iptvState();
  const slice = await readSlice(id, time, time + SLICE_MS);
  if (scope !== iptvState().scope) return;
  if (!slice) noFile.add(placeOf(id));
  else if (providerById(id)) setEntry('programmeSlices', id, slice);
}

/** Null when there is no index, or a damaged one. */
async function readSlice(id: string, from: number, to: number): Promise<ProgrammeSlice | null> {
  const programmes: SlicedProgramme[] = [];
  const folded: string[] = [];
  try {
    for await (const part of partsOf(iptvFiles.pieces(id, INDEX_FILE))) {
      const index = migrateProgrammeIndex(part);
      if (!index) return null;
      for (const programme of sliceIndex(index, from, to, folded)) programmes.push(programme);
    }
  } catch {
    return null;
  }
  return { from, to, programmes };
}
