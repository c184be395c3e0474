import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { describeError } from '@/accounts/errors';
import { getDownloadChildren } from '@/api/downloads';
import { filesOfFilm } from '@/api/filmFiles';
import { isInFiles } from '@/api/filmPlaces';
import { isBookByFile, isBookOfParts } from '@/api/itemTypes';
import { accountRights } from '@/api/rights';
import { collectionFolder, folderOf } from '@/downloads/paths';
import { nextPlace } from '@/downloads/queue';
import {
  type DownloadCollection,
  type DownloadGroup,
  type DownloadRecord,
  newRecord,
} from '@/downloads/records';
import { downloadsState, putCollection, putRecords } from '@/downloads/store';
import { askedAgain } from '@/downloads/transition';
import { usePlaybackSettings } from '@/settings/playback';
import { counted } from '@/ui/format';
import { toast, toastWarning } from '@/ui/toast';
import { contextFor, type DownloadContext, ownerOf } from './accounts';
import { saveCollectionArt } from './collectionArt';
import { groupFor, isContainer, mediaKindOf, sortFor } from './items';
import { slimForDownload } from './slimItem';

const ONLY_ORIGINALS = 'Your account can only download originals. Choose "Original" in the settings.';

/** So long nobody wonders whether the press was heard. */
const SOON_MS = 1000;

const tell = (text: string) => toast(text, { icon: 'arrow.down.circle' });

/** Queues an item, or all that a container holds, and tells the user. Without a quality, the settings' one counts. */
export async function addDownload(item: BaseItemDto, quality?: number): Promise<void> {
  const waits = setTimeout(() => tell('Preparing the download…'), SOON_MS);
  try {
    const context = contextFor();
    const rights = await accountRights(context.api, context);
    if (!rights.download) return toastWarning('Your account may not download.');
    const height = quality ?? usePlaybackSettings.getState().downloadQuality;
    const items = isContainer(item) ? await getDownloadChildren(context.api, context.userId, item) : [item];
    const wanted = items.filter((it) => mediaKindOf(it) && folderOf(it.Id ?? ''));
    if (!wanted.length) return toastWarning('Nothing to download here.');
    if (height > 0 && !rights.convertVideo && wanted.some((it) => mediaKindOf(it) === 'video'))
      return toastWarning(ONLY_ORIGINALS);
    const files = (await Promise.all(wanted.map((it) => filesOf(it, context)))).flat();
    enqueue(files, context, height, albumGroup(item));
    if (!isContainer(item)) return tell(`Downloading ${item.Name || 'item'}`);
    // Such a book has no id but that of its first file.
    if (!isBookByFile(item))
      addCollection(
        item,
        files.map((file) => file.item),
        context,
      );
    tell(`Downloading ${countOf(wanted)}`);
  } catch (error) {
    toastWarning(describeError(error).title);
  } finally {
    clearTimeout(waits);
  }
}

function countOf(items: readonly BaseItemDto[]): string {
  const isBook = items.every(({ Type }) => Type === 'AudioBook');
  const areSongs = items.every((it) => mediaKindOf(it) === 'audio');
  return counted(items.length, isBook ? 'part' : areSongs ? 'song' : 'item');
}

/** The songs of an album that is downloaded as a whole stand together, whatever album each of them names. */
const albumGroup = (item: BaseItemDto): DownloadGroup | null =>
  item.Type === 'MusicAlbum' || isBookOfParts(item)
    ? { id: item.Id ?? '', name: item.Name || 'Album', type: 'MusicAlbum' }
    : null;

type Wanted = { item: BaseItemDto; group: DownloadGroup; sort: number };

/** A film in several files is one item, whose file is the first of them. They stand together, in their order. */
async function filesOf(item: BaseItemDto, { api, userId }: DownloadContext): Promise<Wanted[]> {
  // Without the server nobody knows the others: half a film would be downloaded.
  const files = isInFiles(item) ? await filesOfFilm(api, userId, item, () => null) : [item];
  const [group, sort] = [groupFor(item), sortFor(item)];
  return files.map((file, at) => ({ item: file, group, sort: sort + at }));
}

/** What is there already goes on; nothing is ever downloaded twice. */
function enqueue(
  files: readonly Wanted[],
  context: DownloadContext,
  quality: number,
  album: DownloadGroup | null,
): void {
  const { serverId, userId } = context;
  const { records } = downloadsState();
  let order = nextPlace(records);
  const queued = new Map<string, DownloadRecord>();
  for (const { item, group, sort } of files) {
    const { Id: itemId = '' } = item;
    const [kind, dir] = [mediaKindOf(item), folderOf(itemId)];
    if (!kind || !dir || queued.has(itemId)) continue;
    const known = records[itemId];
    if (known) {
      const next = askedAgain(known);
      // Whoever asked first may have left the device, and it would wait for them.
      const isLeft = next.state === 'queued' && next.serverId === serverId && !ownerOf(next);
      if (next !== known || isLeft) queued.set(itemId, isLeft ? { ...next, serverId, userId } : next);
      continue;
    }
    queued.set(
      itemId,
      newRecord({
        itemId,
        source: { kind: 'jellyfin' },
        serverId,
        userId,
        kind,
        item: slimForDownload(item),
        group: album ?? group,
        sort,
        dir,
        quality: kind === 'video' ? quality : 0,
        order: order++,
        createdAt: Date.now(),
      }),
    );
  }
  putRecords([...queued.values()]);
}

function addCollection(item: BaseItemDto, members: readonly BaseItemDto[], context: DownloadContext): void {
  const { Id: id = '' } = item;
  const dir = collectionFolder(id);
  if (!dir) return;
  const known = downloadsState().collections[id];
  const { UserData } = known?.item ?? item;
  const itemIds = [...(known?.itemIds ?? []), ...members.flatMap(({ Id }) => Id ?? [])];
  const collection: DownloadCollection = {
    id,
    serverId: context.serverId,
    userId: known?.userId || context.userId,
    type: item.Type ?? 'Folder',
    name: item.Name || 'Download',
    item: slimForDownload({ ...item, UserData }),
    others: known?.others,
    itemIds: [...new Set(itemIds)],
    images: known?.images ?? {},
    dir: known?.dir || dir,
    createdAt: known?.createdAt ?? Date.now(),
  };
  putCollection(collection);
  void saveCollectionArt(collection, context);
}
