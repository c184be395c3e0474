import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ApiClient } from '@/accounts/client';
import { describeError, isFromGateway, unreadableError } from '@/accounts/errors';
import { getText } from '@/api/playback';
import { getLyrics, mayHaveLyrics } from '@/api/songs';
import { wait } from '@/basics/wait';
import type { DownloadRecord, SavedImages, SavedSubtitle } from '@/downloads/records';
import { isOffline } from '@/net/reachability';
import { sizeOf, writeBytes, writeText } from '@/platform/files';
import { trickplaySheetUrl } from '@/playback/trickplay';
import { type ImageVariant, resolveImage } from '@/ui/imageRules';
import type { DownloadContext } from './accounts';
import { mediaKindOf } from './items';
import { subtitleFiles } from './plans';
import { previewSheets } from './previews';

// What lies beside a film or a song: whatever can't be had is left out.

const SUBTITLE_WAIT_MS = 600_000;
const SUBTITLE_TIMEOUT_MS = 120_000;
const ASK_AGAIN_MS = 5000;

export type Extras = Pick<DownloadRecord, 'images' | 'subtitles' | 'hasLyrics' | 'incomplete'>;

type Attempt = <T>(work: () => Promise<T | null>) => Promise<T | null>;
const leaveOut: Attempt = (work) => work().catch(() => null);

/** The server is busy, out of reach or was told to sign in, or the device is full. What it refuses it refuses tomorrow, too. */
function isForLater(error: unknown): boolean {
  const { status } = describeError(error);
  return status === undefined || isFromGateway(status) || [401, 408, 429].includes(status);
}

/** Brings what the record doesn't have yet. */
export async function saveExtras(record: DownloadRecord, context: DownloadContext): Promise<Extras> {
  let incomplete: true | undefined;
  const attempt: Attempt = (work) =>
    work().catch((error: unknown) => {
      if (isForLater(error)) incomplete = true;
      return null;
    });
  const isVideo = record.kind === 'video';
  const images = await fetchImages(record, context, isVideo, attempt);
  const subtitles = isVideo ? await saveSubtitles(record, context, attempt) : [];
  if (isVideo) await savePreviews(record, context, attempt);
  const hasLyrics = !isVideo && (record.hasLyrics || (await saveLyrics(record, context, attempt)));
  return { images, subtitles, hasLyrics, incomplete };
}

const SQUARE: readonly (string | undefined)[] = ['MusicAlbum', 'Playlist'];

function primaryVariant(item: BaseItemDto): { variant: ImageVariant; width: number; height: number } {
  if (mediaKindOf(item) === 'audio' || SQUARE.includes(item.Type))
    return { variant: 'square', width: 600, height: 600 };
  return { variant: item.Type === 'Episode' ? 'landscape' : 'poster', width: 600, height: 900 };
}

export async function fetchImages(
  { item, dir, images }: Pick<DownloadRecord, 'item' | 'dir' | 'images'>,
  { api, server }: DownloadContext,
  withBackdrop = false,
  attempt = leaveOut,
): Promise<SavedImages> {
  const save = (file: string, variant: ImageVariant, width: number, height: number) =>
    attempt(async () => {
      const image = resolveImage(item, variant, { width, height }, server);
      if (image.kind !== 'remote' || image.crop) return null;
      return (await savePicture(api, image.uri, `${dir}/${file}`)) ? file : null;
    });
  const { variant, width, height } = primaryVariant(item);
  const primary = images.primary ?? (await save('primary.jpg', variant, width, height));
  const backdrop = withBackdrop && (images.backdrop ?? (await save('backdrop.jpg', 'backdrop', 1280, 720)));
  return { ...(primary && { primary }), ...(backdrop && { backdrop }) };
}

async function savePicture(api: ApiClient, url: string, path: string): Promise<boolean> {
  const { data, headers } = await api.http.get<ArrayBuffer>(url, { responseType: 'arraybuffer' });
  if (!/^image\//i.test(String(headers['content-type']))) throw unreadableError();
  if (data.byteLength) await writeBytes(path, new Uint8Array(data));
  return data.byteLength > 0;
}

async function saveSubtitles(
  record: DownloadRecord,
  { api, server }: DownloadContext,
  attempt: Attempt,
): Promise<SavedSubtitle[]> {
  const source = record.item.MediaSources?.[0];
  const until = Date.now() + SUBTITLE_WAIT_MS;
  const saved: SavedSubtitle[] = [];
  for (const { url, ...subtitle } of source ? subtitleFiles(server, record.itemId, source) : []) {
    const isThere = record.subtitles.some(({ file }) => file === subtitle.file);
    const fetched = () =>
      attempt(async () => {
        const text = await patiently(() => getText(api, url, { timeoutMs: SUBTITLE_TIMEOUT_MS }), until);
        if (!/^\uFEFF?\s*WEBVTT/.test(text)) return null;
        await writeText(`${record.dir}/${subtitle.file}`, text);
        return true;
      });
    if (isThere || (await fetched())) saved.push(subtitle);
  }
  return saved;
}

/** The first time, the server reads the whole film for its subtitles, and goes on when a proxy gives up waiting. */
async function patiently(ask: () => Promise<string>, until: number): Promise<string> {
  for (;;)
    try {
      return await ask();
    } catch (error) {
      const { kind, status } = describeError(error);
      const isBusy = isFromGateway(status) || kind === 'timeout';
      if (!isBusy || isOffline() || Date.now() + ASK_AGAIN_MS > until) throw error;
      await wait(ASK_AGAIN_MS);
    }
}

/** The small pictures that show at the seek bar. */
async function savePreviews(
  record: DownloadRecord,
  { api, server }: DownloadContext,
  attempt: Attempt,
): Promise<void> {
  const { itemId, mediaSourceId, dir } = record;
  const sheets = previewSheets(record);
  if (!sheets) return;
  for (const [sheet, file] of sheets.files.entries()) {
    const path = `${dir}/${file}`;
    const url = trickplaySheetUrl(server, itemId, mediaSourceId, sheets.info, sheet);
    if (!(await sizeOf(path)) && !(await attempt(() => savePicture(api, url, path)))) return;
  }
}

async function saveLyrics(
  { item, itemId, dir }: DownloadRecord,
  { api }: DownloadContext,
  attempt: Attempt,
): Promise<boolean> {
  if (!mayHaveLyrics(item)) return false;
  const saved = await attempt(async () => {
    const lyrics = await getLyrics(api, itemId);
    if (!lyrics?.Lyrics?.length) return null;
    await writeText(`${dir}/lyrics.json`, JSON.stringify(lyrics));
    return true;
  });
  return !!saved;
}
