import { channelsWhenLoaded, ensureLoaded, listsOf, savedChannel } from './channels';
import { type ProviderChannel, splitProviderChannelKey } from './merged';
import { nowNextOf } from './nowNext';
import type { LivePlayRequest, LiveProgramme, LiveSource, StreamChoice } from './playRequests';
import { ALL_PROVIDERS, type ChannelSnap, EMPTY_LISTS, type IptvChannel, type Programme } from './records';
import { readSecrets, xtreamLogin } from './secrets';
import { requestNowNext } from './shortGuides';
import { iptvState, providerById } from './store';
import { choiceOf, liveStreamFor } from './streams';
import { MAX_JSON_BYTES, transport } from './transport';
import { loadedChannel, markWatched } from './userLists';
import { connectionLimitText, parseXtreamAuth, xtreamApiUrl } from './xtream';

// What the player gets: the channels to zap through, and a source that knows the state of each moment. An edited login
// so counts from the next channel on.

type Place = { providerId: string; channelId: string };

const GONE = 'This channel is not in the list any more.';
const NOTHING_ON = { now: null, next: null };

/** To read a long list first would take a TV many seconds. */
async function findWithoutList(
  providerId: string,
  channelId: string,
): Promise<IptvChannel | ChannelSnap | undefined> {
  const loaded = loadedChannel(providerId, channelId);
  if (loaded || iptvState().data[providerId]?.status === 'ready') return loaded;
  // The copy of a favourite tells enough to play it, unless its address is a secret.
  const snap = listsOf(providerId).snaps[channelId];
  return snap?.streamId === undefined ? savedChannel(providerId, channelId) : snap;
}

async function findInList(providerId: string, channelId: string): Promise<IptvChannel | undefined> {
  await ensureLoaded(providerId);
  // The list may be on its way for somebody else.
  if (!loadedChannel(providerId, channelId)) await channelsWhenLoaded(providerId);
  return loadedChannel(providerId, channelId);
}

async function resolve(providerId: string, channelId: string): Promise<StreamChoice> {
  const channel =
    providerById(providerId) &&
    ((await findWithoutList(providerId, channelId)) ?? (await findInList(providerId, channelId)));
  const provider = providerById(providerId);
  return provider && channel
    ? liveStreamFor(channel, provider, xtreamLogin(provider, readSecrets(providerId)))
    : choiceOf(GONE, null);
}

const shown = (programme: Programme | null): LiveProgramme | null =>
  programme && { title: programme.title, start: programme.start, stop: programme.stop };

function nowNext(place: Place | null): ReturnType<NonNullable<LiveSource['nowNext']>> {
  if (!place) return NOTHING_ON;
  const { snaps } = iptvState().lists[place.providerId] ?? EMPTY_LISTS;
  const channel = loadedChannel(place.providerId, place.channelId) ?? snaps[place.channelId];
  if (!channel) return NOTHING_ON;
  requestNowNext(place.providerId, [channel]);
  const { now, next } = nowNextOf(place.providerId, channel, Date.now());
  return { now: shown(now), next: shown(next) };
}

/** Whether all streams of the account are in use. */
async function explainFailure(providerId: string): Promise<string | null> {
  const provider = providerById(providerId);
  const login = provider && xtreamLogin(provider, readSecrets(providerId));
  if (!login) return null;
  const options = { userAgent: provider.userAgent, maxBytes: MAX_JSON_BYTES };
  return transport.json(xtreamApiUrl(login), options).then(
    (answer) => connectionLimitText(parseXtreamAuth(answer)),
    () => null,
  );
}

/** `placeOf` tells whose channel an id of the list is. */
const sourceWith = (
  providerId: string,
  placeOf: (id: string) => Place | null,
): Required<Omit<LiveSource, 'titleOf'>> => ({
  providerId,
  async resolve(id) {
    const place = placeOf(id);
    return place ? resolve(place.providerId, place.channelId) : choiceOf(GONE, null);
  },
  nowNext: (id) => nowNext(placeOf(id)),
  nowLine: (id) => nowNext(placeOf(id)).now?.title ?? null,
  onStart(id) {
    const place = placeOf(id);
    if (place) markWatched(place.providerId, place.channelId);
  },
  async explainFailure(id) {
    const place = placeOf(id);
    return place && explainFailure(place.providerId);
  },
});

export const playRequest = (
  providerId: string,
  channels: readonly IptvChannel[],
  chosen: IptvChannel,
): LivePlayRequest => {
  const listed = channels.length ? channels : [chosen];
  return {
    // As it is: to copy a long list would hold the player up.
    channels: listed,
    index: Math.max(
      0,
      listed.findIndex(({ id }) => id === chosen.id),
    ),
    source: sourceWith(providerId, (channelId) => ({ providerId, channelId })),
  };
};

/** Zaps across providers: each channel plays with the login of its own. */
export const playMergedRequest = (
  entries: readonly ProviderChannel[],
  chosen: ProviderChannel,
): LivePlayRequest => {
  const listed = entries.length ? entries : [chosen];
  const { providers } = iptvState().providers;
  return {
    channels: listed.map(({ key, providerId, channel }) => {
      const provider = providers[providerId]?.name;
      const { name, logo, number, group } = channel;
      return { id: key, name, logo, number, group, ...(provider && { provider }) };
    }),
    index: Math.max(
      0,
      listed.findIndex(({ key }) => key === chosen.key),
    ),
    source: {
      ...sourceWith(ALL_PROVIDERS, splitProviderChannelKey),
      titleOf: (key) => splitProviderChannelKey(key) ?? { providerId: ALL_PROVIDERS, channelId: key },
    },
  };
};
