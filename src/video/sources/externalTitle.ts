import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { describeError } from '@/accounts/errors';
import type {
  ExternalPlayRequest,
  ExternalStream,
  PlaceState,
  StreamCandidate,
  ExternalTitle as Title,
} from '@/iptv/playRequests';
import { type ProgressEvent, ProgressReporter } from '@/playback/reports';
import { externalSegments } from '@/playback/skipRules';
import { playerState } from '@/playback/store';
import { NO_PLAN, type SubtitleOption } from '@/playback/streamPlan';
import { toast } from '@/ui/toast';
import { getEngine } from '../engine';
import { videoSnapshot } from '../snapshot';
import {
  type Facts,
  type Still,
  type Stream,
  type Trouble,
  Unplayable,
  type VideoSource,
  type Wish,
} from '../source';
import { StreamTracks } from '../streamTracks';
import { subtitleLine } from '../titleInfo';
import { titleKey } from '../trackPreferences';
import {
  externalFailureText,
  externalItem,
  externalStart,
  externalSubtitleOptions,
  externalTransport,
  mainQualityId,
  placeTransport,
  qualityCandidates,
  withStreamFacts,
} from './externalRules';
import { NOTHING_TO_TRY, webAddress } from './providerStreams';

const SHORTEST_INTERVAL_MS = 1000;

/** All episodes of a series share one choice of tracks. */
export const trackKeyOf = (providerId: string, { id, kind, seriesId }: Title): string =>
  titleKey(providerId, kind === 'episode' ? { kind: 'series', id: seriesId ?? id } : { kind: 'film', id });

/** A film or an episode of a provider, or the media of an extension. */
export class ExternalTitle implements VideoSource {
  readonly picked: BaseItemDto;
  readonly early: Facts;
  readonly tracks: StreamTracks;
  readonly keepsRate = true;
  private title: Title;
  private stream: ExternalStream | null = null;
  private candidates: StreamCandidate[] = [];
  private tried = 0;
  private qualityId: string | null = null;
  /** While another quality loads: the one to go back to. */
  private qualityBefore: { id: string | null } | null = null;
  private hasPlayed = false;
  private isFinished = false;
  private reporters: ProgressReporter[] = [];
  /** As of the newest report: when it goes out, the player may have another title. */
  private duration = 0;

  constructor(private readonly request: ExternalPlayRequest) {
    const { items, source } = request;
    const index = Math.min(Math.max(0, request.index), items.length - 1);
    const title = items[index];
    if (!title) throw new Error('There is no title to play.');
    this.request = { ...request, index };
    this.title = title;
    this.picked = externalItem(title, source);
    this.early = { item: this.picked, next: this.following(), external: { ...this.request, live: false } };
    this.tracks = new StreamTracks(getEngine(), trackKeyOf(source.providerId, title));
  }

  async open(wish: Wish, still: Still): Promise<Stream> {
    const { source, startSeconds } = this.request;
    const { qualityId } = wish;
    if (!this.stream || qualityId === undefined) {
      this.stream = still(await source.resolve(this.title).catch(() => NOTHING_TO_TRY));
      this.title = withStreamFacts(this.title, this.stream);
      this.qualityBefore = null;
    } else {
      this.qualityBefore = { id: this.qualityId };
      this.qualityId = qualityId;
    }
    const stream = this.try(this.qualityId);
    if (!stream) throw this.failure();
    return { ...stream, startSeconds: externalStart(startSeconds, this.stream) };
  }

  /** Begins anew with what the stream has in this quality. */
  private try(qualityId: string | null): Stream | null {
    const { stream } = this;
    if (!stream) return null;
    this.qualityId = stream.qualities?.some(({ id }) => id === qualityId) ? qualityId : null;
    this.candidates = qualityCandidates(stream, this.qualityId);
    this.tried = 0;
    return this.nextStream();
  }

  private nextStream(): Stream | null {
    const candidate = this.candidates[this.tried++];
    const { stream, title } = this;
    if (!stream || !candidate) return null;
    const { live = false, headers, userAgent, chapters = [] } = stream;
    const facts = this.facts(stream);
    return {
      facts: {
        ...facts,
        chapters: live ? [] : chapters.map((it) => ({ name: it.title, start: it.start })),
        segments: live ? [] : externalSegments(stream.segments),
        plan: {
          ...NO_PLAN,
          ...candidate,
          subtitles: externalSubtitleOptions(stream.subtitles),
          subtitleIndex: playerState().now?.plan.subtitleIndex ?? null,
        },
      },
      startSeconds: 0,
      subtitle: subtitleLine(facts.item) ?? title.subtitle,
      artworkUri: webAddress(title.poster),
      headers,
      userAgent,
      loadsAhead: !live,
      loaded: () => this.report(stream),
    };
  }

  private facts(stream: ExternalStream): Facts {
    const { items, index, source } = this.request;
    const { live = false, qualities = [], skip } = stream;
    return {
      item: externalItem(this.title, source),
      next: this.following(),
      external: {
        items: items.map((title, at) => (at === index ? this.title : title)),
        index,
        source,
        live,
        qualities,
        qualityId: this.qualityId,
        mainQuality: mainQualityId(stream),
        skip,
      },
    };
  }

  // Trouble

  recover({ message, began }: Trouble): Stream | Unplayable {
    const { qualityBefore } = this;
    this.qualityBefore = null;
    if (qualityBefore && !began) {
      const failed = this.labelOf(this.qualityId);
      const previous = this.labelOf(qualityBefore.id);
      const back = this.try(qualityBefore.id);
      if (back) {
        toast(
          failed && previous
            ? `${failed} could not play. ${previous} plays again.`
            : 'This quality could not play. The previous quality plays again.',
        );
        return back;
      }
    }
    return this.nextStream() ?? this.failure(message);
  }

  private labelOf(qualityId: string | null): string | undefined {
    const { stream } = this;
    const id = qualityId ?? (stream && mainQualityId(stream));
    return stream?.qualities?.find((it) => it.id === id)?.label;
  }

  private failure(error?: string): Unplayable {
    const unsupported = this.stream?.unsupported ?? null;
    const text = externalFailureText({ played: this.hasPlayed, unsupported, error });
    return new Unplayable(text, undefined, unsupported !== null);
  }

  // The next title

  private following(): BaseItemDto | null {
    const { items, index, source } = this.request;
    const title = items[index + 1] ?? this.stream?.next;
    return title ? externalItem(title, source) : null;
  }

  next(): ExternalTitle | null {
    const { items, index, source } = this.request;
    const following = this.stream?.next;
    if (!items[index + 1] && !following) return null;
    this.isFinished = true;
    if (items[index + 1]) return new ExternalTitle({ items, index: index + 1, source, startSeconds: 0 });
    return following ? new ExternalTitle({ items: [following], index: 0, source }) : null;
  }

  async subtitleText({ url }: SubtitleOption): Promise<string> {
    const { loadText } = this.request.source;
    if (loadText) return loadText(url ?? '');
    const answer = await fetch(url ?? '');
    if (!answer.ok) throw new Error(`The subtitles did not load (error ${answer.status}).`);
    return answer.text();
  }

  // Reports: to an extension that asks for them, and the place for whoever keeps one

  private report({ progress, live = false }: ExternalStream): void {
    if (this.reporters.length) return;
    const { savePosition } = this.request.source;
    const snapshot = () => {
      this.duration = playerState().duration;
      return videoSnapshot();
    };
    if (progress) {
      const transport = externalTransport(progress, () => ({
        duration: this.duration,
        quality: this.qualityId,
        finished: this.isFinished,
      }));
      const interval = Math.max(SHORTEST_INTERVAL_MS, progress.intervalMs);
      this.reporters.push(new ProgressReporter(transport, snapshot, undefined, interval));
    }
    if (savePosition && !live) {
      const transport = placeTransport(
        (position, state) => this.save(position, state),
        () => this.isFinished,
      );
      this.reporters.push(new ProgressReporter(transport, snapshot));
    }
    for (const reporter of this.reporters)
      reporter.start({
        itemId: this.title.id,
        mediaSourceId: '',
        playSessionId: null,
        playMethod: 'DirectPlay',
        canSeek: !live,
      });
  }

  private save(position: number, state: PlaceState): void {
    const { duration } = this;
    if (!this.hasPlayed) return;
    try {
      const at = state === 'finished' ? duration || position : position;
      this.request.source.savePosition?.(this.title, at, duration, state);
    } catch (failure) {
      console.warn(`[player] the position was not saved: ${describeError(failure).title}`);
    }
  }

  tick(event: ProgressEvent): void {
    if (event === 'Unpause') this.hasPlayed = true;
    for (const reporter of this.reporters) reporter.tick(event);
  }

  async ended(positionTicks: number): Promise<void> {
    this.isFinished ||= playerState().status === 'ended';
    const reporters = this.reporters.splice(0);
    await Promise.all(reporters.map((reporter) => reporter.stop({ positionTicks, isPaused: true })));
  }
}
