import { queryClient, scopeKey } from '@/api/cache';
import { currentAccount } from './context';
import { isExtensionFeedKey, isExtensionKey, refreshExtensionFeeds } from './feeds';

// After an extension has changed something, the app asks the server and the extensions again.

/** A server notices new files only after a while. */
const LIBRARY_REPEATS_MS = [8_000, 25_000];

type Spared = { exceptFeedsOf?: string };

export async function refreshAll({ exceptFeedsOf }: Spared = {}): Promise<void> {
  const account = currentAccount();
  if (!account) return;
  await queryClient.invalidateQueries({
    queryKey: scopeKey(account),
    predicate: ({ queryKey }) => exceptFeedsOf === undefined || !isExtensionFeedKey(queryKey, exceptFeedsOf),
  });
}

let repeats: ReturnType<typeof setTimeout>[] = [];

/** Now, and twice more. */
export function refreshLibrary(spared?: Spared): void {
  for (const repeat of repeats) clearTimeout(repeat);
  void refreshAll(spared);
  repeats = LIBRARY_REPEATS_MS.map((ms) => setTimeout(() => void refreshAll(spared), ms));
}

export async function refreshExtension(extId: string): Promise<void> {
  const account = currentAccount();
  if (account) await refreshExtensionFeeds(queryClient, account, extId);
}

/** The extension has heard how far a film was watched, and shows it. A long list waits until it is opened anew. */
export async function refreshAfterWatching(extId: string): Promise<void> {
  const account = currentAccount();
  if (!account) return;
  await queryClient.invalidateQueries({
    queryKey: scopeKey(account),
    predicate: ({ queryKey, state }) =>
      isExtensionKey(queryKey, extId) &&
      ((state.data as { pages?: unknown[] } | undefined)?.pages?.length ?? 1) === 1,
  });
}
