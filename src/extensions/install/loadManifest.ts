import type { ExtensionManifest } from '../format/manifest';
import { messageOf } from '../host';
import { parseManifest } from '../manifest';
import { manifestCandidates } from '../origin';
import type { InstalledExtension } from '../records';
import { ExtensionError, FEED_TIMEOUT_MS, send } from '../requests';
import { getExtension } from '../store';
import type { SyncedExtension } from '../sync/records';

/** An extension that waits for the user's consent. */
export type InstallCandidate = {
  manifestUrl: string;
  manifest: ExtensionManifest;
  /** What it would take the place of. */
  installed?: InstalledExtension;
  /** As the user has it on another device. */
  fromAccount?: SyncedExtension;
};

export const EXAMPLE_ADDRESS = 'http://192.0.2.10:3000';

/** Looks for a manifest at an address as people type it. */
export async function loadManifest(address: string): Promise<InstallCandidate> {
  const urls = manifestCandidates(address);
  if (!urls.length) throw new ExtensionError(`Enter an address, for example ${EXAMPLE_ADDRESS}.`);
  let failure: unknown;
  for (const url of urls) {
    let answer: unknown;
    try {
      const headers = { Accept: 'application/json' };
      answer = await send({ url, method: 'GET', headers, isPublic: true }, FEED_TIMEOUT_MS);
    } catch (error) {
      failure = error;
      continue;
    }
    const reading = parseManifest(answer);
    if (!reading.ok) throw new ExtensionError(`The manifest is not valid: ${reading.error}`);
    const { manifest } = reading;
    return { manifestUrl: url, manifest, installed: getExtension(manifest.id) };
  }
  throw new ExtensionError(messageOf(failure, 'No extension found at this address.'));
}
