import { EMPTY_GUIDE, isStale, withProgrammes } from './nowNext';
import { ensureSlices } from './programmes/slices';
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
  // For playlists the programme index knows it. Only its next hours are in the memory.
  if (providerById(providerId)?.kind !== 'xtream') return void ensureSlices();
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

/** Null once the provider is gone, or its user. */
function addressOf({ providerId, channel: { streamId }, scope }: Wish): string | null {
  const provider = scope === iptvState().scope ? providerById(providerId) : null;
  const login = provider && xtreamLogin(provider, readSecrets(providerId));
  if (!login || streamId === undefined) return null;
  return xtreamApiUrl(login, 'get_short_epg', { stream_id: streamId, limit: PROGRAMMES });
}

async function ask(wish: Wish): Promise<void> {
  const { providerId, channel, key } = wish;
  const url = addressOf(wish);
  if (!url) return;
  const userAgent = providerById(providerId)?.userAgent;
  let programmes: Programme[] = [];
  try {
    const answer = await transport.json(url, { userAgent, maxBytes: MAX_JSON_BYTES });
    const told = parseXtreamShortEpg(answer);
    programmes = told.filter(({ stop }) => stop > Date.now());
    // By a clock that is wrong, or where newer ones are still to come: it isn't asked again at each look.
    if (told.length && !programmes.length) throw new Error('They are all over.');
    failed.delete(key);
  } catch {
    failed.set(key, Date.now());
  }
  // With another login the channel of this number is another one.
  if (addressOf(wish) !== url) return ask(wish);
  const guide = iptvState().guides[providerId] ?? EMPTY_GUIDE;
  setEntry('guides', providerId, withProgrammes(guide, channel.id, programmes));
}
