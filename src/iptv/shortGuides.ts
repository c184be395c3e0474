import { EMPTY_GUIDE, isStale, withProgrammes } from './nowNext';
import type { IptvChannel, Programme } from './records';
import { readSecrets, xtreamLogin } from './secrets';
import { iptvState, providerById, setEntry } from './store';
import { MAX_JSON_BYTES, transport } from './transport';
import { parseXtreamShortEpg, xtreamApiUrl } from './xtream';

// Xtream servers tell what is on channel by channel: asked for the channels in sight only, two at a time.

const AT_ONCE = 2;
const PROGRAMMES = 4;
const AGAIN_MS = 300_000;

type Wish = { providerId: string; channel: IptvChannel; scope: string | null; key: string };
const queue: Wish[] = [];
/** Waiting or asked just now. */
const pending = new Set<string>();
/** When channels couldn't be asked about. */
const failed = new Map<string, number>();
let running = 0;

const isDueAgain = (key: string): boolean => {
  const at = failed.get(key);
  return at !== undefined && Math.abs(Date.now() - at) >= AGAIN_MS;
};

export function requestNowNext(providerId: string, channels: readonly IptvChannel[]): void {
  if (providerById(providerId)?.kind !== 'xtream') return;
  const { guides, scope } = iptvState();
  const guide = guides[providerId] ?? EMPTY_GUIDE;
  for (const channel of channels) {
    const key = `${scope} ${providerId}:${channel.id}`;
    if (pending.has(key) || !(isStale(guide, channel.id, Date.now()) || isDueAgain(key))) continue;
    pending.add(key);
    queue.push({ providerId, channel, scope, key });
  }
  pump();
}

function pump(): void {
  while (running < AT_ONCE) {
    const wish = queue.shift();
    if (!wish) return;
    running++;
    void ask(wish).finally(() => {
      running--;
      pending.delete(wish.key);
      pump();
    });
  }
}

async function ask({ providerId, channel: { id, streamId }, scope, key }: Wish): Promise<void> {
  const provider = scope === iptvState().scope ? providerById(providerId) : null;
  const login = provider && xtreamLogin(provider, readSecrets(providerId));
  if (!login || streamId === undefined) return;
  const url = xtreamApiUrl(login, 'get_short_epg', { stream_id: streamId, limit: PROGRAMMES });
  let programmes: Programme[] = [];
  try {
    const answer = await transport.json(url, { userAgent: provider.userAgent, maxBytes: MAX_JSON_BYTES });
    programmes = parseXtreamShortEpg(answer);
    failed.delete(key);
  } catch {
    failed.set(key, Date.now());
  }
  if (scope !== iptvState().scope || !providerById(providerId)) return;
  setEntry(
    'guides',
    providerId,
    withProgrammes(iptvState().guides[providerId] ?? EMPTY_GUIDE, id, programmes),
  );
}
