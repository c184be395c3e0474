import type { ExternalPlayRequest } from '@/iptv/playRequests';
import { extensionLocalPlay } from './localPlay';
import { type ExtensionMediaRequest, mediaPlayRequest } from './source';

/** The title to play, or a text that tells the user why there is none. What is on the device plays from there. */
export function extensionPlayRequest(
  media: ExtensionMediaRequest,
): { request: ExternalPlayRequest } | { error: string } {
  const request = extensionLocalPlay(media);
  return request ? { request } : mediaPlayRequest(media);
}
