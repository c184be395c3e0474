import { IptvError, iptvErrorText, isMoment } from '../errors';
import type { Entries } from '../longFiles';
import { iptvState, providerById } from '../store';
import { readVodCache, sourceOf, writeVodCache } from './cacheFiles';
import type { VodEntry } from './store';

// How a piece of a provider's catalogue is loaded: what is there shows first, and is renewed when it is old.

const jobs = new Map<string, { done: Promise<void>; forced: boolean }>();

/** One job at a time for each piece. A load that is forced comes after one that isn't; others share what runs. */
export function once(
  providerId: string,
  key: string,
  forced: boolean,
  load: () => Promise<void>,
): Promise<void> {
  const name = `${iptvState().scope} ${sourceOf(providerId)} ${key}`;
  const running = jobs.get(name);
  if (running && (running.forced || !forced)) return running.done;
  const job = {
    forced,
    done: (running ? running.done.then(load) : load()).finally(() => {
      if (jobs.get(name) === job) jobs.delete(name);
    }),
  };
  jobs.set(name, job);
  return job.done;
}

export type Piece<Stored extends Entries, Shown = Stored> = {
  file: string;
  staleMs: number;
  /** Is that what the file should hold? */
  fits: (data: unknown) => boolean;
  ask: () => Promise<Stored>;
  toShow: (data: Stored) => Shown | Promise<Shown>;
  entry: () => VodEntry<Shown> | undefined;
  patch: (patch: Partial<VodEntry<Shown>>) => void;
};

/** Never fails: what goes wrong stands in the entry. */
export async function loadPiece<Stored extends Entries, Shown>(
  providerId: string,
  { file, staleMs, fits, ask, toShow, entry, patch }: Piece<Stored, Shown>,
  forced: boolean,
): Promise<void> {
  const { scope } = iptvState();
  const source = sourceOf(providerId);
  const isGone = () =>
    scope !== iptvState().scope || !providerById(providerId) || source !== sourceOf(providerId);
  // A clock that was set back makes it old as well.
  const isFresh = (savedAt: number) => Math.abs(Date.now() - savedAt) <= staleMs;
  const { status = 'idle', refreshing = false, savedAt = 0 } = entry() ?? {};
  if (!forced && (status === 'loading' || (status === 'ready' && (refreshing || isFresh(savedAt))))) return;
  try {
    if (!forced && status === 'idle') {
      patch({ status: 'loading', error: null });
      const saved = await readVodCache(providerId, file, fits);
      const data = saved && (await toShow(saved.data as Stored));
      if (isGone()) return;
      if (saved && data !== null) patch({ status: 'ready', data, savedAt: saved.savedAt, error: null });
      if (saved && isFresh(saved.savedAt)) return;
    }
    patch(
      entry()?.status === 'ready' ? { refreshing: true, error: null } : { status: 'loading', error: null },
    );
    const answer = await ask();
    if (Array.isArray(answer) && !answer.length) {
      const saved = await readVodCache(providerId, file, fits);
      if (saved && isMoment(saved.savedAt) && (saved.data as unknown[]).length) throw new IptvError('http');
    }
    const data = await toShow(answer);
    if (isGone()) return;
    patch({ status: 'ready', data, savedAt: Date.now(), error: null, refreshing: false });
    await writeVodCache(providerId, file, answer);
  } catch (failure) {
    if (isGone()) return;
    const isShown = entry()?.status === 'ready';
    patch({ status: isShown ? 'ready' : 'error', error: iptvErrorText(failure), refreshing: false });
  }
}
