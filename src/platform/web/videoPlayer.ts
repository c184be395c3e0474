// expo-video's player over a <video> element, which the player owns and a view shows.
import type { VideoPlayerEvents } from 'expo-video';
import type {
  AudioTrack,
  BufferOptions,
  SubtitleTrack,
  VideoPlayer,
  VideoPlayerStatus,
  VideoSource,
  VideoTrack,
} from '../video';
import { Emitter } from './emitter';
import { HlsSource } from './hlsSource';
import { isTransportStream, TsSource } from './tsSource';

type SourceObject = { uri: string; headers?: Record<string, string>; contentType?: string };

function sourceOf(source: VideoSource): SourceObject | null {
  if (typeof source === 'string') return { uri: source };
  return source && typeof source === 'object' && source.uri ? (source as SourceObject) : null;
}
const isHls = ({ uri, contentType }: SourceObject) =>
  contentType === 'hls' || (contentType !== 'progressive' && /\.m3u8(\?|$)/.test(uri));

export class WebVideoPlayer extends Emitter<VideoPlayerEvents> implements VideoPlayer {
  readonly element = document.createElement('video');
  status: VideoPlayerStatus = 'idle';
  bufferOptions: BufferOptions = {};
  videoTrack: VideoTrack | null = null;

  // A browser has no say in these.
  staysActiveInBackground = false;
  showNowPlayingNotification = false;
  audioMixingMode: VideoPlayer['audioMixingMode'] = 'auto';
  keepScreenOnWhilePlaying = true;

  private source: VideoSource = null;
  /** Counts the sources, so that a late answer for an older one is dropped. */
  private turn = 0;
  private hls: HlsSource | null = null;
  private ts: TsSource | null = null;
  /** The element has its source. Until then a start position and the wish to play wait here. */
  private attached = false;
  private startAt = 0;
  private wantsPlay = false;
  private toldPlaying = false;
  private toldRate = 1;
  private interval = 0;
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor() {
    super();
    const { element } = this;
    element.playsInline = true;
    element.style.cssText = 'display:block;width:100%;height:100%';
    const on = (events: string, act: () => void) => {
      for (const event of events.split(' ')) element.addEventListener(event, act);
    };
    on('waiting', () => this.setStatus('loading'));
    // While it is paused a browser doesn't say that it has to load first.
    on('seeking', () => element.readyState < HTMLMediaElement.HAVE_FUTURE_DATA && this.setStatus('loading'));
    on('canplay', () => this.setStatus('readyToPlay'));
    on('playing pause waiting ended emptied', () => this.notePlaying());
    on('ended', () => this.tell('playToEnd'));
    on('ratechange', () => this.noteRate());
    on('volumechange', () => {
      this.tell('volumeChange', { volume: element.volume });
      this.tell('mutedChange', { muted: element.muted });
    });
    // With HLS these come from hls.js.
    on('loadedmetadata', () => this.hls === null && this.fileLoaded());
    on('error', () => this.hls === null && this.fileFailed());
  }

  replace(source: VideoSource) {
    this.hls?.close();
    this.ts?.close();
    this.hls = null;
    this.ts = null;
    this.attached = false;
    this.startAt = 0;
    this.videoTrack = null;
    const oldSource = this.source;
    this.source = source;
    const turn = ++this.turn;
    this.element.removeAttribute('src');
    this.element.load();
    const wanted = sourceOf(source);
    this.tell('sourceChange', { source, oldSource });
    this.setStatus(wanted ? 'loading' : 'idle');
    if (!wanted) return;
    // A moment later, so that a position and buffer options set right after this call count.
    queueMicrotask(() => {
      if (turn !== this.turn) return;
      if (isHls(wanted)) void this.attachHls(wanted);
      else if (isTransportStream(wanted.uri)) void this.attachTs(wanted);
      else this.attachFile(wanted);
    });
  }

  private attachFile({ uri }: SourceObject) {
    // No headers can be sent here: the address carries the token.
    this.element.src = this.startAt ? `${uri}#t=${this.startAt}` : uri;
    this.started();
  }

  private async attachHls(source: SourceObject) {
    const { turn } = this;
    // Large, so it is fetched when the first HLS source plays.
    const hls = await import('hls.js').catch(() => null);
    if (turn !== this.turn) return;
    if (!hls) {
      this.setStatus('error', 'The HLS player could not be loaded.');
      return;
    }
    const request = { ...source, startAt: this.startAt, buffer: this.bufferOptions };
    this.hls = new HlsSource(hls.default, this.element, request, {
      started: () => this.started(),
      loaded: (duration) => this.loaded(duration),
      failed: (message) => this.setStatus('error', message),
      videoTrack: (track) => {
        const oldVideoTrack = this.videoTrack;
        this.videoTrack = track;
        this.tell('videoTrackChange', { videoTrack: track, oldVideoTrack });
      },
      audioTracks: (tracks) =>
        this.tell('availableAudioTracksChange', {
          availableAudioTracks: tracks,
          oldAvailableAudioTracks: [],
        }),
      subtitleTracks: (tracks) =>
        this.tell('availableSubtitleTracksChange', {
          availableSubtitleTracks: tracks,
          oldAvailableSubtitleTracks: [],
        }),
      audioTrack: (audioTrack) => this.tell('audioTrackChange', { audioTrack, oldAudioTrack: null }),
      subtitleTrack: (subtitleTrack) =>
        this.tell('subtitleTrackChange', { subtitleTrack, oldSubtitleTrack: null }),
    });
  }

  private async attachTs(source: SourceObject) {
    const { turn } = this;
    const mpegts = await import('mpegts.js').catch(() => null);
    if (turn !== this.turn) return;
    if (!mpegts) {
      this.setStatus('error', 'The player for television could not be loaded.');
      return;
    }
    this.ts = new TsSource(mpegts.default, this.element, source, (message) =>
      this.setStatus('error', message),
    );
    this.started();
  }

  private started() {
    this.attached = true;
    if (this.wantsPlay) this.play();
  }

  private fileLoaded() {
    const { videoWidth: width, videoHeight: height } = this.element;
    if (width > 0) this.videoTrack = { size: { width, height }, ...UNKNOWN_TRACK };
    this.loaded(this.duration);
  }

  private fileFailed() {
    const { error } = this.element;
    // Taking a source away is reported as an error too.
    if (error && this.element.hasAttribute('src')) {
      this.setStatus('error', error.message || `Media error ${error.code}`);
    }
  }

  private loaded(duration: number) {
    this.tell('sourceLoad', {
      videoSource: this.source,
      duration,
      availableVideoTracks: this.videoTrack ? [this.videoTrack] : [],
      availableAudioTracks: this.availableAudioTracks,
      availableSubtitleTracks: this.availableSubtitleTracks,
    });
  }

  private setStatus(status: VideoPlayerStatus, message?: string) {
    // Only another source ends an error.
    if (status === this.status || (this.status === 'error' && status === 'readyToPlay')) return;
    const oldStatus = this.status;
    this.status = status;
    this.tell('statusChange', { status, oldStatus, ...(message && { error: { message } }) });
  }

  private notePlaying() {
    const isPlaying = this.playing;
    if (isPlaying === this.toldPlaying) return;
    this.toldPlaying = isPlaying;
    this.tell('playingChange', { isPlaying, oldIsPlaying: !isPlaying });
  }

  private noteRate() {
    const { playbackRate } = this.element;
    if (playbackRate === this.toldRate) return;
    this.toldRate = playbackRate;
    this.tell('playbackRateChange', { playbackRate });
  }

  play() {
    this.wantsPlay = true;
    if (!this.attached) return;
    this.element.play().catch((error: Error) => {
      // The browser wants a touch first: the user must press play.
      if (error.name === 'NotAllowedError') this.tell('playingChange', { isPlaying: false });
    });
  }

  pause() {
    this.wantsPlay = false;
    this.element.pause();
  }

  release() {
    clearInterval(this.timer);
    this.forgetListeners();
    this.replace(null);
    this.element.remove();
  }

  get playing() {
    const { paused, ended, readyState } = this.element;
    return !paused && !ended && readyState >= HTMLMediaElement.HAVE_FUTURE_DATA;
  }
  get currentTime() {
    return this.attached ? this.element.currentTime : this.startAt;
  }
  set currentTime(seconds) {
    if (this.attached) this.element.currentTime = seconds;
    else this.startAt = seconds;
  }
  /** 0 while it is unknown, and for live streams. */
  get duration() {
    return Number.isFinite(this.element.duration) ? this.element.duration : 0;
  }
  get isLive() {
    return this.element.duration === Number.POSITIVE_INFINITY;
  }
  get bufferedPosition() {
    const { buffered, currentTime } = this.element;
    for (let i = 0; i < buffered.length; i++) {
      if (buffered.start(i) <= currentTime + 0.1 && buffered.end(i) >= currentTime) return buffered.end(i);
    }
    return 0;
  }
  get volume() {
    return this.element.volume;
  }
  set volume(volume) {
    this.element.volume = volume;
  }
  get muted() {
    return this.element.muted;
  }
  set muted(muted) {
    this.element.muted = muted;
  }
  get loop() {
    return this.element.loop;
  }
  set loop(loop) {
    this.element.loop = loop;
  }
  get preservesPitch() {
    return this.element.preservesPitch;
  }
  set preservesPitch(preserves) {
    this.element.preservesPitch = preserves;
  }
  get playbackRate() {
    return this.element.playbackRate;
  }
  set playbackRate(rate) {
    // The next source begins at the default rate.
    this.element.defaultPlaybackRate = rate;
    this.element.playbackRate = rate;
  }
  get availableAudioTracks() {
    return this.hls?.audioTracks ?? [];
  }
  get availableSubtitleTracks() {
    return this.hls?.subtitleTracks ?? [];
  }
  get audioTrack(): AudioTrack | null {
    return this.hls?.audioTrack ?? null;
  }
  set audioTrack(track) {
    if (this.hls) this.hls.audioTrack = track;
  }
  get subtitleTrack(): SubtitleTrack | null {
    return this.hls?.subtitleTrack ?? null;
  }
  set subtitleTrack(track) {
    if (this.hls) this.hls.subtitleTrack = track;
  }
  get timeUpdateEventInterval() {
    return this.interval;
  }
  set timeUpdateEventInterval(seconds) {
    this.interval = seconds;
    clearInterval(this.timer);
    if (seconds > 0) this.timer = setInterval(() => this.noteTime(), seconds * 1000);
  }

  private noteTime() {
    if (!this.attached || this.status === 'error') return;
    this.tell('timeUpdate', {
      currentTime: this.currentTime,
      bufferedPosition: this.bufferedPosition,
      currentLiveTimestamp: null,
      currentOffsetFromLive: null,
    });
  }
}

/** What a browser doesn't tell of a plain file. */
const UNKNOWN_TRACK = {
  id: '0',
  url: null,
  mimeType: null,
  isSupported: true,
  bitrate: null,
  averageBitrate: null,
  peakBitrate: null,
  frameRate: null,
  videoRange: 'sdr',
} as const;
