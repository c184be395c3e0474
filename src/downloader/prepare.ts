import type { BaseItemDto, MediaSourceInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { getItem } from '@/api/browse';
import { getPlaybackInfo } from '@/api/playback';
import { accountRights } from '@/api/rights';
import { linkCatalogSong } from '@/downloads/links';
import { folderOf } from '@/downloads/paths';
import type { DownloadGroup, DownloadRecord } from '@/downloads/records';
import { downloadsState, patchRecord, rekeyRecord } from '@/downloads/store';
import { askedAgain } from '@/downloads/transition';
import { buildDeviceProfile, mediaCapabilities } from '@/playback/deviceProfile';
import { newPlaySessionId } from '@/playback/songStream';
import { pickSource, playbackInfoBody } from '@/playback/streamPlan';
import { MAX_BITRATE } from '@/settings/playback';
import type { DownloadContext } from './accounts';
import { sortFor } from './items';
import { audioPlan, type DownloadPlan, videoPlan } from './plans';
import { slimForDownload } from './slimItem';

type Found = { plan: DownloadPlan; item: BaseItemDto };
/** What the record is to know before its file is fetched. */
export type Prepared = {
  plan: DownloadPlan;
  /** What the transfer sends along. */
  headers?: Record<string, string>;
  facts: Pick<
    DownloadRecord,
    'group' | 'item' | 'sort' | 'mediaFile' | 'method' | 'mediaSourceId' | 'bytesTotal'
  > &
    Partial<Pick<DownloadRecord, 'source'>>;
};

/**
 * Asks the server what to fetch. Null when there is nothing to fetch any more. `onMoved` is called when the server has the
 * item under another id: the record stands there from then on, if it didn't before.
 */
export async function prepare(
  record: DownloadRecord,
  context: DownloadContext,
  onMoved: (id: string) => void,
): Promise<Prepared | null> {
  const { api, userId } = context;
  // Asked for a catalog song, the server first fetches it into its library.
  if (record.kind === 'audio') await getPlaybackInfo(api, record.itemId, infoBody(userId));
  const item = await getItem(api, userId, record.itemId);
  const id = item.Id || record.itemId;
  if (id !== record.itemId) {
    const moved = moveRecord(record, id);
    if (moved !== 'missing') onMoved(id);
    if (moved === 'exists') patchRecord(id, askedAgain);
    if (moved !== 'moved') return null;
  }
  const current = downloadsState().records[id];
  if (!current) return null;
  const found =
    current.kind === 'video'
      ? await prepareVideo(context, id, item, current.quality)
      : await prepareSong(context, item);
  const { plan } = found;
  const facts = {
    group: await groupOf(current, item, context),
    item: slimForDownload(found.item),
    sort: id === record.itemId ? current.sort : sortFor(item),
    mediaFile: plan.file,
    method: plan.method,
    mediaSourceId: plan.mediaSourceId,
    bytesTotal: (current.method === plan.method && current.bytesTotal) || plan.expectedBytes,
  };
  return { plan, facts };
}

const infoBody = (userId: string, mediaSourceId?: string | null) =>
  playbackInfoBody({
    userId,
    profile: buildDeviceProfile(mediaCapabilities(), { maxBitrate: MAX_BITRATE }),
    maxBitrate: MAX_BITRATE,
    mediaSourceId,
  });

function moveRecord({ itemId, kind }: DownloadRecord, id: string): ReturnType<typeof rekeyRecord> {
  const dir = folderOf(id);
  if (!dir) throw new Error('The server has no version of this item to download.');
  if (kind === 'audio') linkCatalogSong(itemId, id);
  return rekeyRecord(itemId, id, dir);
}

async function prepareVideo(
  { api, userId, server }: DownloadContext,
  id: string,
  item: BaseItemDto,
  quality: number,
): Promise<Found> {
  // Only for a source that is named does the server leave out subtitles, which can forbid it to send the file as it is.
  const ask = (source?: MediaSourceInfo) => getPlaybackInfo(api, id, infoBody(userId, source?.Id));
  const known = item.MediaSources ?? [];
  let info = await ask(known.length === 1 ? known[0] : undefined);
  let source = pickSource(info.MediaSources);
  if (source && known.length !== 1 && !source.SupportsDirectPlay) {
    info = await ask(source);
    source = pickSource(info.MediaSources, source.Id);
  }
  if (!source) throw new Error('The server has no version of this item to download.');
  const plan = videoPlan(server, id, source, quality, {
    playSessionId: info.PlaySessionId,
    runTimeTicks: item.RunTimeTicks,
    audioIndex: source.DefaultAudioStreamIndex,
  });
  // Of a source that is named the server no longer says which subtitles the user usually sees.
  const usual = known.find(({ Id }) => Id === source.Id);
  const { DefaultAudioStreamIndex = null, DefaultSubtitleStreamIndex = -1 } = usual ?? source;
  const saved = { ...source, DefaultAudioStreamIndex, DefaultSubtitleStreamIndex };
  return { plan, item: { ...item, MediaSources: [saved] } };
}

async function prepareSong(context: DownloadContext, item: BaseItemDto): Promise<Found> {
  const { api, userId, server } = context;
  const profile = buildDeviceProfile(mediaCapabilities(), { maxBitrate: MAX_BITRATE });
  const plan = audioPlan(server, item, profile, {
    userId,
    playSessionId: newPlaySessionId(),
    mayConvert: (await accountRights(api, context)).convertAudio,
  });
  return { plan, item };
}

/** An album's songs stand together, also where the server has them in another album by now. */
async function groupOf(
  { group }: DownloadRecord,
  { AlbumId, Album }: BaseItemDto,
  { api, userId }: DownloadContext,
): Promise<DownloadGroup> {
  if (group.type !== 'MusicAlbum' || !AlbumId) return group;
  const own = group.id === AlbumId ? group : { ...group, id: AlbumId, name: Album || group.name };
  if (Album) return own;
  const album = await getItem(api, userId, AlbumId).catch(() => null);
  return album?.Name ? { ...own, name: album.Name } : own;
}
