import { normalizeServerUrl, sameServerId } from '@/accounts/addresses';
import { type SavedServer, startUrl } from '@/accounts/book';
import { PROBE_TIMEOUT_MS, probeOne } from '@/accounts/probing';
import { probeSystemInfo, readPublicInfo } from '@/accounts/publicInfo';
import { findServer } from '@/api/server';
import { connectionOf } from '@/net/connection';

export const EXAMPLE_ADDRESS = 'https://jellyfin.example.com';
const INFO_TIMEOUT_MS = 4000;

/** Whether a typed text names a scheme. */
export const hasScheme = (text: string): boolean => /^[a-z]+:\/\//i.test(text);

/** Where the server answers, or why it can't be said; then perhaps an address to keep all the same. */
export type TypedAddress = { url: string } | { error: string; anyway: string | null };

export async function lookUpAddress(text: string, serverId: string): Promise<TypedAddress> {
  try {
    const { url, info } = await findServer(text);
    if (sameServerId(info.Id, serverId)) return { url };
    const stranger = info.ServerName || 'no name';
    return {
      error: `A different Jellyfin server (${stranger}) answers at this address. The app does not send your sign-in there.`,
      anyway: null,
    };
  } catch {
    const anyway = normalizeServerUrl(hasScheme(text) ? text : `https://${text}`);
    return {
      error: anyway
        ? 'No answer from this address now. You can save it, and the app uses it when it answers as this server.'
        : `Enter an address, for example ${EXAMPLE_ADDRESS}`,
      anyway,
    };
  }
}

/** The address that a server gives for its own network, or what there is to say instead. */
export type HomeAddress = { url: string; answers: boolean } | { text: string };

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

export async function findHomeAddress(server: SavedServer): Promise<HomeAddress> {
  const asked = connectionOf(server.id).url ?? startUrl(server);
  if (!asked) return { text: 'The server has no address to ask.' };
  const found = await readPublicInfo(asked, { timeout: INFO_TIMEOUT_MS }).catch(() => null);
  if (!found)
    return { text: 'No address of the server answers now. Try again on a network where it answers.' };
  if (!sameServerId(textOf(found.info?.Id), server.id))
    return { text: 'A different server answered. Nothing was added.' };
  const url = normalizeServerUrl(textOf(found.info.LocalAddress));
  if (!url) return { text: 'The server does not report a home network address.' };
  if (server.addresses.some((it) => it.url === url))
    return { text: `The server reports ${url}. It is in the list.` };
  const { ok } = await probeOne(url, server.id, probeSystemInfo, PROBE_TIMEOUT_MS);
  return { url, answers: ok };
}
