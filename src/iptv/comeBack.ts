import { useOnlineStore } from '@/net/reachability';
import { refresh } from './channels';
import { IptvError, iptvErrorText } from './errors';
import { loadGuide } from './guides';
import { iptvState } from './store';
import { refreshCatalogue } from './vod/catalogue';
import { catalogueKey, vodState } from './vod/store';

const TOO_LARGE = iptvErrorText(new IptvError('tooLarge'));
/** A list that is too large would only use up the data of a phone, at each end of a tunnel. */
const isWorthIt = (error: string | null | undefined): boolean => !!error && error !== TOO_LARGE;

function askAgain(): void {
  const { data, guideStatus, providers } = iptvState();
  const { categories, lists, all } = vodState();
  const failed = [categories, lists, all].flatMap((entries) =>
    Object.entries(entries).flatMap(([key, { error }]) => (isWorthIt(error) ? key : [])),
  );
  for (const id of providers.order) {
    if (isWorthIt(data[id]?.error)) void refresh(id);
    else if (guideStatus[id] === 'error') void loadGuide(id, false);
    for (const kind of ['film', 'series'] as const)
      if (failed.some((key) => `${key}:`.startsWith(`${catalogueKey(id, kind)}:`)))
        void refreshCatalogue(id, kind);
  }
}

/** What failed comes by itself once there is a connection again. */
export function followConnection(): void {
  useOnlineStore.subscribe(({ reachable }, before) => {
    if (reachable && before.reachable === false) askAgain();
  });
}
