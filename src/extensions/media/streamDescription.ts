import { isObject } from '@/basics/guards';
import type { ExternalStream } from '@/iptv/playRequests';
import { type ExtensionEntry, readEntry } from '../entries';
import { readOr } from '../format/fields';
import {
  chapterSchema,
  qualitySchema,
  reportSchema,
  segmentSchema,
  streamFields,
  streamSchema,
  subtitleSchema,
} from '../format/media';
import { urlOnOrigin } from '../origin';
import { ExtensionError } from '../requests';
import { firstOfEach, isPlaylist, onOrigin, readList } from './readList';

const MAX_ALTERNATIVES = 5;
const MAX_QUALITIES = 20;
const MAX_SUBTITLES = 50;
const MAX_SEGMENTS = 100;
const MAX_CHAPTERS = 200;

export type ReportEndpoint = { url: string; intervalSeconds: number };

export type StreamDescription = Required<
  Pick<ExternalStream, 'candidates' | 'live' | 'qualities' | 'subtitles' | 'chapters'>
> &
  Pick<ExternalStream, 'title' | 'subtitle' | 'artwork' | 'duration' | 'resume'> & {
    segments: { label: string; start: number; end: number }[];
    next?: ExtensionEntry;
    report?: ReportEndpoint;
  };

const byStart = <T extends { start: number }>(parts: T[]): T[] => parts.sort((a, b) => a.start - b.start);

function readReport(value: unknown, baseUrl: string): ReportEndpoint | undefined {
  const report = readOr(reportSchema, value, null);
  const url = report && urlOnOrigin(baseUrl, report.path);
  return url ? { url, intervalSeconds: report.intervalSeconds } : undefined;
}

/** How a title plays, as its extension tells it. Whatever leads off the extension's origin counts as missing. */
export function parseStreamDescription(answer: unknown, baseUrl: string): StreamDescription {
  const told = isObject(answer) ? answer : {};
  const { alternatives } = told;
  const streams = [
    ...readList([told.stream], 1, streamSchema),
    ...readList(alternatives, MAX_ALTERNATIVES, streamSchema),
  ];
  const candidates = firstOfEach(onOrigin(baseUrl, streams), ({ url }) => url).map(({ url, type }) => ({
    url,
    isHls: type ? type === 'hls' : isPlaylist(url),
  }));
  if (!candidates.length) throw new ExtensionError('The extension sent no stream the app can play.');

  const live = told.live === true;
  const length = (value: unknown) => (live ? undefined : readOr(streamFields.seconds, value, undefined));
  const duration = length(told.duration) || undefined;
  const resume = length(told.resume);
  const subtitles = readList(
    // One without an id goes by its place in the list that was sent.
    (Array.isArray(told.subtitles) ? told.subtitles.slice(0, MAX_SUBTITLES) : []).map((it: unknown, at) =>
      isObject(it) ? { id: String(at), ...it } : it,
    ),
    MAX_SUBTITLES,
    subtitleSchema,
  );
  const next = told.next === undefined ? null : readEntry(told.next, 0, baseUrl);
  return {
    candidates,
    live,
    title: readOr(streamFields.title, told.title, undefined),
    subtitle: readOr(streamFields.title, told.subtitle, undefined),
    artwork: urlOnOrigin(baseUrl, readOr(streamFields.image, told.image, undefined)),
    duration,
    resume: resume !== undefined && duration && resume >= duration ? undefined : resume,
    qualities: firstOfEach(
      onOrigin(baseUrl, readList(told.qualities, MAX_QUALITIES, qualitySchema)),
      ({ id }) => id,
    ).map((quality) => ({ ...quality, isHls: isPlaylist(quality.url) })),
    subtitles: firstOfEach(onOrigin(baseUrl, subtitles), ({ id = '' }) => id).map(
      ({ label, language, url }) => ({ label, language: language || null, url }),
    ),
    segments: byStart(readList(told.segments, MAX_SEGMENTS, segmentSchema)),
    chapters: byStart(readList(told.chapters, MAX_CHAPTERS, chapterSchema)),
    ...(next?.media?.playback && { next }),
    report: readReport(told.report, baseUrl),
  };
}
