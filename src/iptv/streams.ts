import { pathOfUrl, userAgentOf } from './addresses';
import type { StreamChoice } from './playRequests';
import type { IptvChannel, IptvProvider } from './records';
import { type XtreamLogin, xtreamLiveUrl } from './xtream';

/** Does the address name an HLS playlist? */
const isHlsUrl = (url: string): boolean =>
  /\.m3u8?$/i.test(pathOfUrl(url)) || /[?&](?:extension|output|type|format)=(?:m3u8|hls)(?:&|$)/i.test(url);

/** One address to try, or the reason why there is none. */
export const choiceOf = (
  stream: { url: string; isHls: boolean } | string,
  userAgent: string | null | undefined,
): StreamChoice => ({
  candidates: typeof stream === 'string' ? [] : [stream],
  userAgent: userAgentOf(userAgent),
  unsupported: typeof stream === 'string' ? stream : null,
});

/** Players take transport streams as they are; HLS is only used where the address is one. */
export function liveStreamFor(
  channel: IptvChannel,
  provider: IptvProvider,
  login: XtreamLogin | null,
): StreamChoice {
  const { url, streamId } = channel;
  const address =
    provider.kind === 'm3u' ? url : login && streamId !== undefined && xtreamLiveUrl(login, streamId, 'ts');
  return choiceOf(
    address
      ? { url: address, isHls: provider.kind === 'm3u' && isHlsUrl(address) }
      : 'This channel has no stream.',
    userAgentOf(channel.userAgent) ?? provider.userAgent,
  );
}
