import { downloadsSupported } from '@/downloads/lookups';
import { urlOnOrigin } from '../origin';
import { hasGrant } from '../permissions';
import type { InstalledExtension } from '../records';
import { ExtensionError } from '../requests';
import { safeText } from '../safeText';
import { getExtension } from '../store';
import { askForMedia, mediaHeaders } from './access';
import {
  type DownloadDescription,
  type DownloadOption,
  type PreparingAnswer,
  parseDownloadDescription,
  parsePreparing,
} from './downloadDescription';

// Where the file of a download lies: an extension is asked anew each time, and may still be making it.

type Headers = Record<string, string>;
type Asked = { extId: string; download: string; option?: string };
type Described = { preparing: PreparingAnswer } | { description: DownloadDescription };
export type ResolvedFile =
  | { preparing: PreparingAnswer }
  | {
      description: DownloadDescription & { url: string };
      headers: Headers;
      /** Of the quality that is saved. */
      label?: string;
    };

function downloadRefusal(ext: InstalledExtension | undefined): string | null {
  if (!downloadsSupported) return 'Downloads are not available here. Use the app on a phone or a tablet.';
  if (!ext) return 'This extension is not installed any more.';
  if (!ext.enabled) return 'This extension is off. Turn it on in Settings, Extensions.';
  if (!ext.manifest.permissions.includes('downloads'))
    return 'This extension cannot save files on the device.';
  if (hasGrant(ext, 'downloads')) return null;
  return 'Downloads are off for this extension. Turn them on in Settings, Extensions.';
}

function allowed(extId: string): InstalledExtension {
  const ext = getExtension(extId);
  const refusal = downloadRefusal(ext);
  if (!ext || refusal) throw new ExtensionError(refusal ?? '');
  return ext;
}

/** Rather than keep the request open until the file is made. */
const PREFER_ASYNC = { Prefer: 'respond-async' };

async function readDescription(baseUrl: string, download: string, headers: Headers): Promise<Described> {
  const url = urlOnOrigin(baseUrl, download);
  if (!url) throw new ExtensionError("This download is not on the extension's server.");
  const answer = await askForMedia(url, { ...headers, ...PREFER_ASYNC }).catch((failure: unknown) => {
    // A browser doesn't send the header to a server that hasn't allowed it.
    if (failure instanceof ExtensionError && failure.unreachable) return askForMedia(url, headers);
    throw failure;
  });
  const preparing = parsePreparing(answer);
  return preparing ? { preparing } : { description: parseDownloadDescription(answer, baseUrl) };
}

/** Failures as sentences for the user. */
async function inWords<T>(run: () => Promise<T>): Promise<T> {
  try {
    return await run();
  } catch (failure) {
    const { status, unreachable } = failure instanceof ExtensionError ? failure : {};
    throw new ExtensionError(safeText(failure, 'The extension did not send a download.'), {
      status,
      unreachable,
    });
  }
}

export async function resolveFile({ extId, download, option }: Asked): Promise<ResolvedFile> {
  const ext = allowed(extId);
  const { baseUrl } = ext.manifest;
  return inWords(async () => {
    const headers = await mediaHeaders(ext);
    let described = await readDescription(baseUrl, download, headers);
    if ('preparing' in described) return described;
    const chosen = described.description.options.find(({ id }) => id === option);
    if (option && !chosen && !described.description.url)
      throw new ExtensionError('This quality is not offered any more. Choose another one.');
    if (chosen) described = await readDescription(baseUrl, chosen.download, headers);
    if ('preparing' in described) return described;
    const { description } = described;
    const { url, label = chosen?.label } = description;
    if (!url) throw new ExtensionError('Choose a quality first.');
    return {
      description: { ...description, url },
      headers,
      ...(label && { label }),
    };
  });
}

/** The qualities to choose from; none where there is only one file. */
export async function downloadOptions(extId: string, download: string): Promise<DownloadOption[]> {
  const ext = allowed(extId);
  return inWords(async () => {
    const described = await readDescription(ext.manifest.baseUrl, download, await mediaHeaders(ext));
    return 'preparing' in described ? [] : described.description.options;
  });
}
