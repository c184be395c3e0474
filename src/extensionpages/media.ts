import { downloadExtensionMedia } from '@/downloader/addExtensionMedia';
import { whileSignedIn } from '@/extensions/context';
import type { ExtensionEntry } from '@/extensions/entries';
import { askChoice } from '@/extensions/flows/prompts';
import { playRefusal } from '@/extensions/media/access';
import { extensionLocalPlay } from '@/extensions/media/localPlay';
import { downloadOptions } from '@/extensions/media/resolveFile';
import type { ExtensionMediaRequest } from '@/extensions/media/source';
import type { InstalledExtension } from '@/extensions/records';
import { safeText } from '@/extensions/safeText';
import { player } from '@/playback/player';
import { toast, toastWarning } from '@/ui/toast';

/** An entry, a page about one, or what a panel asks to play. */
export type Playable = Pick<ExtensionEntry, 'title' | 'subtitle' | 'imageUrl' | 'media'>;

function playRequestOf(
  extension: string,
  { title, subtitle, imageUrl, media }: Playable,
  startSeconds?: number,
): ExtensionMediaRequest | null {
  if (!media?.playback) return null;
  return {
    extension,
    mediaId: media.id,
    playback: media.playback,
    ...(title && { title }),
    ...(subtitle && { subtitle }),
    ...(imageUrl && { image: imageUrl }),
    ...(media.duration !== undefined && { duration: media.duration }),
    ...(startSeconds !== undefined && { startSeconds }),
  };
}

/** Plays from where the extension says, unless the user wants another place. */
export function openMedia(ext: InstalledExtension, playable: Playable, startSeconds?: number): void {
  const { id, name } = ext.manifest;
  const request = playRequestOf(id, playable, startSeconds);
  const refusal = playRefusal(ext) ?? (request ? null : `${name} sent nothing to play.`);
  if (refusal) toastWarning(refusal);
  else if (request) player.playMedia(request);
}

/** Asks for the quality first where there is a choice. */
export async function downloadMedia({ manifest }: InstalledExtension, playable: Playable): Promise<void> {
  const { media, subtitle, imageUrl } = playable;
  if (!media?.download) return;
  const { id: extension, name } = manifest;
  const { id: mediaId, download, playback, kind, duration } = media;
  const title = playable.title || name;
  if (extensionLocalPlay({ extension, mediaId })) {
    toast(`${title} is already on this device`, { icon: 'checkmark' });
    return;
  }
  const isSameUser = whileSignedIn();
  try {
    const options = await downloadOptions(extension, download);
    if (!isSameUser()) return;
    const choices = options.map(({ id, label }) => ({ value: id, label }));
    const option = choices.length
      ? await askChoice({ title: 'Download quality', load: async () => choices })
      : undefined;
    if (option === null || !isSameUser()) return;
    const { preparing } = await downloadExtensionMedia({
      extension,
      mediaId,
      download,
      playback,
      kind,
      title,
      subtitle,
      image: imageUrl,
      duration,
      option,
    });
    if (!isSameUser()) return;
    const told = preparing
      ? `Preparing ${title} on the server. It downloads when it is ready.`
      : `Downloading ${title}`;
    toast(told, { icon: 'arrow.down.circle' });
  } catch (failure) {
    if (isSameUser()) toastWarning(safeText(failure, 'The download could not start.'));
  }
}
