// An HLS source: hls.js fetches it and feeds the video element.
import type { default as Hls, HlsConfig } from 'hls.js';
import type { AudioTrack, BufferOptions, SubtitleTrack, VideoTrack } from '../video';

export type HlsReports = {
  /** The element can be played and moved. */
  started(): void;
  loaded(duration: number): void;
  audioTracks(tracks: AudioTrack[]): void;
  subtitleTracks(tracks: SubtitleTrack[]): void;
  audioTrack(track: AudioTrack | null): void;
  subtitleTrack(track: SubtitleTrack | null): void;
  videoTrack(track: VideoTrack | null): void;
  failed(message: string): void;
};
export type HlsRequest = {
  uri: string;
  headers?: Record<string, string>;
  startAt: number;
  buffer: BufferOptions;
};

/** Films that a Jellyfin server converts. Their time begins ten seconds after zero. */
const SERVER_FILM = /\/videos\/[^/]+\/master\.m3u8/i;
const SERVER_START = { baseTime: 10 * 90_000, timescale: 90_000, trackId: -1 };

type Rendition = { lang?: string; name: string; default: boolean; autoselect: boolean };
const trackOf = (rendition: Rendition, index: number) => ({
  id: String(index),
  language: rendition.lang ?? '',
  label: rendition.name,
  name: rendition.name,
  isDefault: rendition.default,
  autoSelect: rendition.autoselect,
});

/** The headers for another request of the same stream: none when it leads to another origin. */
export function headersForRequest(
  headers: Record<string, string>,
  streamUrl: string,
  requestUrl: string,
): Record<string, string> {
  try {
    const stream = new URL(streamUrl);
    return new URL(requestUrl, stream).origin === stream.origin ? headers : {};
  } catch {
    return {};
  }
}

function configFor({ uri, headers, startAt, buffer }: HlsRequest): Partial<HlsConfig> {
  const config: Partial<HlsConfig> = { startPosition: startAt || -1, backBufferLength: 30 };
  if (buffer.preferredForwardBufferDuration) {
    config.maxBufferLength = buffer.preferredForwardBufferDuration;
    config.maxMaxBufferLength = buffer.preferredForwardBufferDuration;
  }
  if (buffer.maxBufferBytes) config.maxBufferSize = Number(buffer.maxBufferBytes);
  if (headers) {
    config.xhrSetup = (request, url) => {
      request.open('GET', url, true);
      for (const [name, value] of Object.entries(headersForRequest(headers, uri, url))) {
        // A page may not choose its User-Agent.
        if (name.toLowerCase() !== 'user-agent') request.setRequestHeader(name, value);
      }
    };
  }
  return config;
}

export class HlsSource {
  audioTracks: AudioTrack[] = [];
  subtitleTracks: SubtitleTrack[] = [];
  private levels: VideoTrack[] = [];
  private started = false;
  private recovered = false;

  private hls: Hls;

  constructor(
    HlsPlayer: typeof Hls,
    element: HTMLVideoElement,
    request: HlsRequest,
    private reports: HlsReports,
  ) {
    this.hls = new HlsPlayer(configFor(request));
    this.hls.subtitleDisplay = true;
    this.listen(HlsPlayer, request.uri);
    this.hls.loadSource(request.uri);
    this.hls.attachMedia(element);
  }

  private listen(HlsPlayer: typeof Hls, uri: string) {
    const { hls, reports } = this;
    const { Events, ErrorTypes } = HlsPlayer;
    hls.on(Events.MANIFEST_PARSED, () => {
      this.started = true;
      // As on a device, subtitles are off until one is chosen.
      hls.subtitleTrack = -1;
      this.levels = hls.levels.map((level, index) => ({
        id: String(index),
        url: level.uri,
        size: { width: level.width, height: level.height },
        mimeType: level.videoCodec ?? null,
        isSupported: true,
        bitrate: level.bitrate,
        averageBitrate: level.averageBitrate || null,
        peakBitrate: level.maxBitrate,
        frameRate: level.frameRate || null,
        videoRange: level.videoRange === 'PQ' ? 'pq' : level.videoRange === 'HLG' ? 'hlg' : 'sdr',
      }));
      reports.started();
    });
    hls.on(Events.AUDIO_TRACKS_UPDATED, (_event, data) => {
      this.audioTracks = data.audioTracks.map(trackOf);
      reports.audioTracks(this.audioTracks);
    });
    hls.on(Events.SUBTITLE_TRACKS_UPDATED, (_event, data) => {
      this.subtitleTracks = data.subtitleTracks.map(trackOf);
      reports.subtitleTracks(this.subtitleTracks);
    });
    hls.once(Events.LEVEL_LOADED, (_event, { details: { live, totalduration } }) => {
      // The first piece may begin seconds before its place in the list, at a key frame: hls.js would count from that place.
      if (!live && SERVER_FILM.test(uri))
        Object.assign(Reflect.get(hls, 'streamController'), { initPTS: [SERVER_START] });
      reports.loaded(live ? 0 : totalduration);
    });
    hls.on(Events.LEVEL_SWITCHED, (_event, data) => reports.videoTrack(this.levels[data.level] ?? null));
    hls.on(Events.AUDIO_TRACK_SWITCHED, () => reports.audioTrack(this.audioTrack));
    hls.on(Events.SUBTITLE_TRACK_SWITCH, () => reports.subtitleTrack(this.subtitleTrack));
    hls.on(Events.ERROR, (_event, data) => {
      if (!data.fatal) return;
      // Before the manifest is parsed recovering does nothing, and the player would load for ever.
      if (data.type === ErrorTypes.MEDIA_ERROR && this.started && !this.recovered) {
        this.recovered = true;
        hls.recoverMediaError();
        return;
      }
      reports.failed(data.response?.code ? `${data.details} ${data.response.code}` : data.details);
    });
  }

  get audioTrack(): AudioTrack | null {
    return this.audioTracks[this.hls.audioTrack] ?? null;
  }
  set audioTrack(track: AudioTrack | null) {
    if (track) this.hls.audioTrack = Number(track.id);
  }
  get subtitleTrack(): SubtitleTrack | null {
    return this.subtitleTracks[this.hls.subtitleTrack] ?? null;
  }
  set subtitleTrack(track: SubtitleTrack | null) {
    this.hls.subtitleTrack = track ? Number(track.id) : -1;
  }

  close() {
    this.hls.destroy();
  }
}
