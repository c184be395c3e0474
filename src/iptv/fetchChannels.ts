import { isHttpUrl } from './addresses';
import { IptvError } from './errors';
import { parseM3u } from './m3u';
import type { IptvChannel, IptvProvider, ProviderSecrets } from './records';
import { xtreamLogin } from './secrets';
import { MAX_JSON_BYTES, MAX_LIST_BYTES, transport } from './transport';
import { parseXtreamAuth, parseXtreamCategories, parseXtreamStreams, xtreamApiUrl } from './xtream';

/** Never empty. Of a playlist, films and episodes are among the channels. */
export type FetchedList = { channels: IptvChannel[]; isWhole: boolean; playlistGuideUrl?: string };

export async function fetchChannels(provider: IptvProvider, secrets: ProviderSecrets): Promise<FetchedList> {
  const list = await (provider.kind === 'm3u'
    ? fetchPlaylist(secrets.playlistUrl, provider)
    : fetchXtream(provider, secrets));
  if (!list.channels.length) throw new IptvError('empty');
  return list;
}

async function fetchPlaylist(url = '', { userAgent }: IptvProvider): Promise<FetchedList> {
  if (!isHttpUrl(url)) throw new IptvError('badAddress');
  const { channels, guideUrls, looksLikeM3u, isWhole } = await parseM3u(
    transport.text(url.trim(), { userAgent, maxBytes: MAX_LIST_BYTES }),
  );
  if (!looksLikeM3u) throw new IptvError('notM3u');
  return { channels, isWhole, playlistGuideUrl: guideUrls.find(isHttpUrl) };
}

async function fetchXtream(provider: IptvProvider, secrets: ProviderSecrets): Promise<FetchedList> {
  const login = xtreamLogin(provider, secrets);
  if (!login) throw new IptvError('denied');
  const options = { userAgent: provider.userAgent, maxBytes: MAX_JSON_BYTES };
  const auth = parseXtreamAuth(await transport.json(xtreamApiUrl(login), options));
  if (!auth.ok) throw new IptvError(auth.reason);

  const streams = transport.items(xtreamApiUrl(login, 'get_live_streams'), options);
  try {
    // Both at the same time: the categories are needed with the first channels.
    const [answer, first] = await Promise.all([
      transport.json(xtreamApiUrl(login, 'get_live_categories'), options),
      streams.next(),
    ]);
    const categories = parseXtreamCategories(answer);
    const known = new Set<number>();
    const channels: IptvChannel[] = [];
    for (let piece = first; !piece.done; piece = await streams.next())
      for (const channel of parseXtreamStreams(piece.value, categories, known)) channels.push(channel);
    return { channels, isWhole: true };
  } finally {
    void streams.return(undefined);
  }
}
