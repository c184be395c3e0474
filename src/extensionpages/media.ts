import type { ExtensionEntry } from '@/extensions/entries';
import type { ExtensionMediaRequest } from '@/extensions/port';
import type { InstalledExtension } from '@/extensions/records';
import { player } from '@/playback/player';
import { toast } from '@/ui/toast';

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
export function openMedia({ manifest }: InstalledExtension, playable: Playable, startSeconds?: number): void {
  const request = playRequestOf(manifest.id, playable, startSeconds);
  if (request) player.playMedia(request);
  else toast(`${manifest.name} sent nothing to play.`, { icon: 'exclamationmark.triangle' });
}

export async function downloadMedia(_ext: InstalledExtension, _media: Playable): Promise<void> {}
