import { headersFor, templateContext } from '../context';
import { hasGrant } from '../permissions';
import type { InstalledExtension } from '../records';
import { type ExtensionAnswer, FEED_TIMEOUT_MS, fetchWithTimeout, send } from '../requests';

/**
 * What goes along with each request for an extension's media, also those that a player or a download makes. Made once for
 * each title: after a wait somebody else may be signed in.
 */
export async function mediaHeaders(ext: InstalledExtension): Promise<Record<string, string>> {
  const { Accept: _, ...headers } = await headersFor(ext, templateContext(ext));
  return headers;
}

export const askForMedia = (url: string, headers: Record<string, string>): Promise<unknown> =>
  send({ url, method: 'GET', headers: { ...headers, Accept: 'application/json' } }, FEED_TIMEOUT_MS);

export const postToExtension = (
  url: string,
  headers: Record<string, string>,
  body: object,
): Promise<ExtensionAnswer> =>
  fetchWithTimeout(
    url,
    {
      method: 'POST',
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    },
    FEED_TIMEOUT_MS,
  );

/** Why an extension plays nothing, in a sentence for the user. */
export function playRefusal(ext: InstalledExtension | undefined): string | null {
  if (!ext) return 'This extension is not installed any more.';
  if (!ext.enabled) return 'This extension is off. Turn it on in Settings, Extensions.';
  if (!ext.manifest.permissions.includes('playback')) return 'This extension cannot play media.';
  if (hasGrant(ext, 'playback')) return null;
  return `Playback is turned off for ${ext.manifest.name}. Turn it on in Settings → Extensions.`;
}
