import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isAxiosError } from 'axios';
import type { ApiClient } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { getLyrics } from '@/api/music';
import { getText } from '@/api/playback';
import { mayHaveLyrics } from '@/audio/lyrics';
import { mediaKindOf } from '@/downloads/items';
import type { DownloadRecord, SavedImages, SavedSubtitle } from '@/downloads/records';
import { writeBytes, writeText } from '@/platform/files';
import { type ImageVariant, resolveImage } from '@/ui/imageRules';
import type { DownloadContext } from './accounts';
import { subtitleFiles } from './plans';

// What lies beside a film or a song: whatever can't be had is left out.

const SUBTITLE_WAIT_MS = 600_000;
const SUBTITLE_TIMEOUT_MS = 120_000;
const ASK_AGAIN_MS = 5000;

type Extras = Pick<DownloadRecord, 'images'> & Partial<Pick<DownloadRecord, 'subtitles' | 'hasLyrics'>>;

export async function saveExtras(record: DownloadRecord, context: DownloadContext): Promise<Extras> {
  const isVideo = record.kind === 'video';
  const images = await fetchImages(record.item, record.dir, context, isVideo);
  if (isVideo) return { images, subtitles: await saveSubtitles(record, context) };
  return { images, ...((await saveLyrics(record, context)) && { hasLyrics: true }) };
}

const SQUARE: readonly (string | undefined)[] = ['MusicAlbum', 'Playlist'];

function primaryVariant(item: BaseItemDto): { variant: ImageVariant; width: number; height: number } {
  if (mediaKindOf(item) === 'audio' || SQUARE.includes(item.Type))
    return { variant: 'square', width: 600, height: 600 };
  return { variant: item.Type === 'Episode' ? 'landscape' : 'poster', width: 600, height: 900 };
}

export async function fetchImages(
  item: BaseItemDto,
  dir: string,
  { api, server }: DownloadContext,
  withBackdrop = false,
): Promise<SavedImages> {
  const save = async (file: string, variant: ImageVariant, width: number, height: number) => {
    const image = resolveImage(item, variant, { width, height }, server);
    if (image.kind !== 'remote' || image.crop) return undefined;
    const bytes = await getBytes(api, image.uri).catch(() => null);
    if (!bytes?.length) return undefined;
    return writeBytes(`${dir}/${file}`, bytes).then(
      () => file,
      () => undefined,
    );
  };
  const { variant, width, height } = primaryVariant(item);
  const primary = await save('primary.jpg', variant, width, height);
  const backdrop = withBackdrop && (await save('backdrop.jpg', 'backdrop', 1280, 720));
  return { ...(primary && { primary }), ...(backdrop && { backdrop }) };
}

async function getBytes(api: ApiClient, url: string): Promise<Uint8Array> {
  const { data } = await api.http.get<ArrayBuffer>(url, { responseType: 'arraybuffer' });
  return new Uint8Array(data);
}

async function saveSubtitles(
  record: DownloadRecord,
  { api, server }: DownloadContext,
): Promise<SavedSubtitle[]> {
  const source = record.item.MediaSources?.[0];
  const saved: SavedSubtitle[] = [];
  for (const { url, ...subtitle } of source ? subtitleFiles(server, record.itemId, source) : [])
    try {
      const text = await patiently(() => getText(api, url, { timeoutMs: SUBTITLE_TIMEOUT_MS }));
      // A hotel's web page is none.
      if (!/^\uFEFF?\s*WEBVTT/.test(text)) continue;
      await writeText(`${record.dir}/${subtitle.file}`, text);
      saved.push(subtitle);
    } catch {
      // The film plays without it.
    }
  return saved;
}

/** The first time, the server reads the whole film for its subtitles, and goes on when a proxy gives up waiting. */
async function patiently(ask: () => Promise<string>): Promise<string> {
  const end = Date.now() + SUBTITLE_WAIT_MS;
  for (;;)
    try {
      return await ask();
    } catch (error) {
      const status = isAxiosError(error) ? error.response?.status : undefined;
      const isBusy = [502, 503, 504].includes(status ?? 0) || describeError(error).kind === 'timeout';
      if (!isBusy || Date.now() + ASK_AGAIN_MS > end) throw error;
      await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
    }
}

async function saveLyrics({ item, itemId, dir }: DownloadRecord, { api }: DownloadContext): Promise<boolean> {
  if (!mayHaveLyrics(item)) return false;
  try {
    const lyrics = await getLyrics(api, itemId);
    if (!lyrics?.Lyrics?.length) return false;
    await writeText(`${dir}/lyrics.json`, JSON.stringify(lyrics));
    return true;
  } catch {
    return false;
  }
}
