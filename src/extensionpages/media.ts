import type { ExtensionEntry } from '@/extensions/entries';
import { playRefusal } from '@/extensions/media/access';
import type { ExtensionMediaRequest } from '@/extensions/media/source';
import type { InstalledExtension } from '@/extensions/records';
import { player } from '@/playback/player';
import { toast } from '@/ui/toast';

const warn = (text: string) => toast(text, { icon: 'exclamationmark.triangle' });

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
  if (refusal) warn(refusal);
  else if (request) player.playMedia(request);
}

export async function downloadMedia(_ext: InstalledExtension, _media: Playable): Promise<void> {}
