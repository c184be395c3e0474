import { secondsToTicks, ticksToSeconds } from '@/api/ticks';
import type {
  ExternalSource,
  ExternalStream,
  ExternalTitle,
  PlaceState,
  StreamCandidate,
} from '@/iptv/playRequests';
import type { ReportTransport } from '@/playback/reports';
import type { SubtitleOption } from '@/playback/streamPlan';
import type { OutsideItem } from '@/ui/imageRules';
import { speakable } from './providerStreams';

// How the title of a provider or an extension is shown, tried and reported. Times in seconds.

/** The title as the screens know titles of a server. */
export function externalItem(title: ExternalTitle, source: ExternalSource): OutsideItem {
  const { id, kind, title: Name, poster, year, duration, seriesName, season, episode } = title;
  return {
    Id: source.itemId?.(title) ?? `iptv-vod:${source.providerId}:${kind}:${id}`,
    Name,
    ...(kind === 'episode'
      ? { Type: 'Episode', SeriesName: seriesName, ParentIndexNumber: season, IndexNumber: episode }
      : { Type: 'Movie', ...(year && { ProductionYear: year }) }),
    ...(duration && { RunTimeTicks: secondsToTicks(duration) }),
    pictures: { poster },
  };
}

/** The stream knows its title better than the list that it was picked from. */
export function withStreamFacts(title: ExternalTitle, stream: ExternalStream): ExternalTitle {
  const { duration = title.duration, live } = stream;
  return {
    ...title,
    title: stream.title || title.title,
    subtitle: stream.subtitle || title.subtitle,
    poster: stream.artwork || title.poster,
    duration: live ? undefined : duration,
  };
}

export function externalFailureText(failure: {
  played: boolean;
  unsupported: string | null;
  error?: string;
}): string {
  const { played, unsupported, error } = failure;
  return (!played && unsupported) || speakable(error) || 'This title could not be played.';
}

/** The chosen quality first, then whatever else the stream offers. */
export function qualityCandidates(
  { qualities = [], candidates }: ExternalStream,
  qualityId: string | null,
): StreamCandidate[] {
  const quality = qualities.find(({ id }) => id === qualityId);
  if (!quality) return candidates;
  const { url, isHls } = quality;
  return [{ url, isHls }, ...candidates.filter((it) => it.url !== url)];
}

/** The quality that plays when none is chosen, where the stream names it. */
export const mainQualityId = ({ qualities = [], candidates }: ExternalStream): string | null =>
  qualities.find(({ url }) => url === candidates[0]?.url)?.id ?? null;

export const externalStart = (startSeconds: number | undefined, { live, resume }: ExternalStream): number =>
  live ? 0 : Math.max(0, startSeconds ?? resume ?? 0);

export const externalSubtitleOptions = (subtitles: ExternalStream['subtitles'] = []): SubtitleOption[] =>
  subtitles.map(({ label, language, url }, index) => ({
    index,
    label,
    language,
    url,
    isDefault: false,
    isForced: false,
    isText: true,
    isExternal: true,
  }));

type Progress = NonNullable<ExternalStream['progress']>;
type Told = Parameters<Progress['send']>[0];

/** Tells an extension what the viewer does. `now` is asked at each report. */
export function externalTransport(
  { send }: Progress,
  now: () => { duration: number; quality: string | null; finished: boolean },
): ReportTransport {
  let isPaused = false;
  const tell = async (event: Told, report: { positionTicks: number; playbackRate: number }) => {
    const { duration, quality } = now();
    const position = ticksToSeconds(report.positionTicks);
    await send(event, { position, duration, rate: report.playbackRate, quality });
  };
  return {
    start: (report) => tell('start', report),
    async progress(report, event) {
      // It hears of a playing title only where it heard of a pause.
      if (event === 'Unpause' && !isPaused) return;
      if (event === 'Pause') isPaused = true;
      if (event === 'Unpause') isPaused = false;
      const told: Partial<Record<typeof event, Told>> = { Pause: 'pause', Unpause: 'resume', Seek: 'seek' };
      await tell(told[event] ?? 'progress', report);
    },
    stopped: (report) => tell(now().finished ? 'finished' : 'stop', report),
  };
}

/** From here on a provider's title has a place to go back to. */
const WORTH_SAVING_S = 5;

/** Keeps the place in a title of a provider. */
export function placeTransport(save: (position: number, state: PlaceState) => void, finished: () => boolean) {
  const transport: ReportTransport = {
    async start() {},
    async progress({ positionTicks, isPaused }, event) {
      const position = ticksToSeconds(positionTicks);
      const isDue = event === 'TimeUpdate' && !isPaused && position >= WORTH_SAVING_S;
      if (isDue || event === 'Pause') save(position, isPaused ? 'resting' : 'playing');
    },
    async stopped({ positionTicks }) {
      save(ticksToSeconds(positionTicks), finished() ? 'finished' : 'resting');
    },
  };
  return transport;
}
