import { isObject } from '@/basics/guards';
import { readOr } from '../format/fields';
import { downloadFields, downloadOptionSchema, savedSubtitleSchema } from '../format/media';
import { urlOnOrigin } from '../origin';
import { ExtensionError } from '../requests';
import { firstOfEach, isPlaylist, onOrigin, readList } from './readList';

const MAX_OPTIONS = 10;
const MAX_SUBTITLES = 50;
const PREPARING_RETRY_S = 5;

/** One of several qualities, each described at an address of its own. */
export type DownloadOption = { id: string; label: string; download: string };

export type DownloadDescription = {
  url?: string;
  bytes?: number;
  container?: string;
  label?: string;
  subtitles: { label: string; url: string; language?: string }[];
  imageUrl?: string;
  options: DownloadOption[];
};

/** The file is still made. `retryAfter` in seconds. */
export type PreparingAnswer = { progress: number | null; retryAfter: number };

const finite = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null;

export function parsePreparing(answer: unknown): PreparingAnswer | null {
  const preparing = isObject(answer) ? answer.preparing : null;
  if (preparing === true) return { progress: null, retryAfter: PREPARING_RETRY_S };
  if (!isObject(preparing)) return null;
  const progress = finite(preparing.progress);
  const retryAfter = finite(preparing.retryAfter) ?? 0;
  return {
    progress: progress === null ? null : Math.min(1, Math.max(0, progress)),
    retryAfter: retryAfter > 0 ? retryAfter : PREPARING_RETRY_S,
  };
}

export function parseDownloadDescription(answer: unknown, baseUrl: string): DownloadDescription {
  const told = isObject(answer) ? answer : {};
  const address = urlOnOrigin(baseUrl, readOr(downloadFields.url, told.url, undefined));
  const url = address && !isPlaylist(address) ? address : undefined;
  const imageUrl = urlOnOrigin(baseUrl, readOr(downloadFields.image, told.image, undefined));
  const options = readList(told.options, MAX_OPTIONS, downloadOptionSchema).flatMap((option) => {
    const download = urlOnOrigin(baseUrl, option.download);
    return download ? { ...option, download } : [];
  });
  if (!url && !options.length) throw new ExtensionError('The extension sent no file the app can save.');
  const field = <Name extends 'bytes' | 'container' | 'label'>(name: Name) => {
    const value = url && readOr(downloadFields[name], told[name], undefined);
    return value ? { [name]: value } : {};
  };
  const subtitles = url ? readList(told.subtitles, MAX_SUBTITLES, savedSubtitleSchema) : [];
  return {
    ...(url && { url }),
    ...field('bytes'),
    ...field('container'),
    ...field('label'),
    subtitles: onOrigin(baseUrl, subtitles).map(({ language, ...subtitle }) => ({
      ...subtitle,
      ...(language && { language }),
    })),
    ...(imageUrl && { imageUrl }),
    options: firstOfEach(options, ({ id }) => id),
  };
}
