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
import { HlsSource } from './hlsSource';

type Listeners = { [Name in keyof VideoPlayerEvents]?: Set<VideoPlayerEvents[Name]> };
type SourceObject = { uri: string; headers?: Record<string, string>; contentType?: string };

function sourceOf(source: VideoSource): SourceObject | null {
  if (typeof source === 'string') return { uri: source };
  return source && typeof source === 'object' && source.uri ? (source as SourceObject) : null;
}
const isHls = (source: SourceObject) =>
  source.contentType === 'hls' || (source.contentType !== 'progressive' && /\.m3u8(\?|$)/.test(source.uri));

export class WebVideoPlayer implements VideoPlayer {
  readonly element = document.createElement('video');
  status: VideoPlayerStatus = 'idle';
  bufferOptions: BufferOptions = {};
  videoTrack: VideoTrack | null = null;

  // A browser has no say in these.
  staysActiveInBackground = false;
  showNowPlayingNotification = false;
  allowsExternalPlayback = true;
  audioMixingMode: VideoPlayer['audioMixingMode'] = 'auto';
  keepScreenOnWhilePlaying = true;

  private listeners: Listeners = {};
  private source: VideoSource = null;
  private hls: HlsSource | null = null;
  /** The element has its source. Until then a start position and the wish to play wait here. */
  private attached = false;
  private startAt = 0;
  private wantsPlay = false;
  private interval = 0;
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor() {
    const { element } = this;
    element.playsInline = true;
    element.style.cssText = 'display:block;width:100%;height:100%';
    const on = (event: keyof HTMLMediaElementEventMap, act: () => void) =>
      element.addEventListener(event, act);
    on('playing', () => this.tell('playingChange', { isPlaying: true, oldIsPlaying: false }));
    on('pause', () => this.tell('playingChange', { isPlaying: false, oldIsPlaying: true }));
    on('waiting', () => this.setStatus('loading'));
    on('canplay', () => this.setStatus('readyToPlay'));
    on('seeked', () => element.readyState >= 3 && this.setStatus('readyToPlay'));
    on('ended', () => this.tell('playToEnd'));
    on('ratechange', () => this.tell('playbackRateChange', { playbackRate: element.playbackRate }));
    on('volumechange', () => {
      this.tell('volumeChange', { volume: element.volume });
      this.tell('mutedChange', { muted: element.muted });
    });
    on(
      'error',
      () => !this.hls && element.error && element.getAttribute('src') && this.fail(element.error.message),
    );
    on('loadedmetadata', () => !this.hls && this.fileLoaded());
  }

  addListener<Name extends keyof VideoPlayerEvents>(name: Name, listener: VideoPlayerEvents[Name]) {
    const set: Set<VideoPlayerEvents[Name]> = (this.listeners[name] as never) ?? new Set();
    this.listeners[name] = set as never;
    set.add(listener);
    return { remove: () => void set.delete(listener) };
  }

  private tell<Name extends keyof VideoPlayerEvents>(
    name: Name,
    ...args: Parameters<VideoPlayerEvents[Name]>
  ) {
    for (const listener of [...(this.listeners[name] ?? [])])
      (listener as (...args: unknown[]) => void)(...args);
  }

  private setStatus(status: VideoPlayerStatus, message?: string) {
    if (status === this.status || (this.status === 'error' && status !== 'loading' && status !== 'idle'))
      return;
    const oldStatus = this.status;
    this.status = status;
    this.tell('statusChange', { status, oldStatus, ...(message !== undefined && { error: { message } }) });
  }

  private fail(message: string) {
    this.setStatus('error', message);
  }

  replace(source: VideoSource) {
    this.hls?.close();
    this.hls = null;
    this.attached = false;
    this.startAt = 0;
    this.videoTrack = null;
    const oldSource = this.source;
    this.source = source;
    this.element.removeAttribute('src');
    this.element.load();
    const wanted = sourceOf(source);
    this.tell('sourceChange', { source, oldSource });
    this.setStatus(wanted ? 'loading' : 'idle');
    // A moment later, so that a position and buffer options set right after this call count.
    if (wanted) queueMicrotask(() => this.source === source && this.attach(wanted));
  }

  private attach(source: SourceObject) {
    if (isHls(source)) void this.attachHls(source);
    else {
      // No headers can be sent here: the address carries the token.
      this.element.src = this.startAt ? `${source.uri}#t=${this.startAt}` : source.uri;
      this.started();
    }
  }

  private started() {
    this.attached = true;
    if (this.wantsPlay) this.play();
  }

  private async attachHls(source: SourceObject) {
    const wanted = this.source;
    const request = { ...source, startAt: this.startAt, buffer: this.bufferOptions };
    const hls = await HlsSource.open(this.element, request, {
      started: () => this.started(),
      loaded: (duration) => this.loaded(duration),
      audioTracks: () =>
        this.tell('availableAudioTracksChange', {
          availableAudioTracks: this.availableAudioTracks,
          oldAvailableAudioTracks: [],
        }),
      subtitleTracks: () =>
        this.tell('availableSubtitleTracksChange', {
          availableSubtitleTracks: this.availableSubtitleTracks,
          oldAvailableSubtitleTracks: [],
        }),
      audioTrack: () => this.tell('audioTrackChange', { audioTrack: this.audioTrack, oldAudioTrack: null }),
      subtitleTrack: () =>
        this.tell('subtitleTrackChange', { subtitleTrack: this.subtitleTrack, oldSubtitleTrack: null }),
      videoTrack: (track) => this.setVideoTrack(track),
      failed: (message) => this.fail(message),
    }).catch((error: Error) => this.fail(error.message));
    if (!hls) return;
    if (this.source === wanted) this.hls = hls;
    else hls.close();
  }

  private setVideoTrack(videoTrack: VideoTrack | null) {
    const oldVideoTrack = this.videoTrack;
    this.videoTrack = videoTrack;
    this.tell('videoTrackChange', { videoTrack, oldVideoTrack });
  }

  private fileLoaded() {
    const { videoWidth: width, videoHeight: height, duration } = this.element;
    if (width > 0) {
      this.videoTrack = {
        id: '0',
        url: null,
        size: { width, height },
        mimeType: null,
        isSupported: true,
        bitrate: null,
        averageBitrate: null,
        peakBitrate: null,
        frameRate: null,
        videoRange: 'sdr',
      } as VideoTrack;
    }
    this.loaded(duration);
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
    this.listeners = {};
    this.replace(null);
    this.element.remove();
  }

  get playing() {
    return !this.element.paused && !this.element.ended;
  }
  get currentTime() {
    return this.attached ? this.element.currentTime : this.startAt;
  }
  set currentTime(seconds) {
    if (this.attached) this.element.currentTime = seconds;
    else this.startAt = seconds;
  }
  get duration() {
    return this.element.duration || 0;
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
  get playbackRate() {
    return this.element.playbackRate;
  }
  set playbackRate(rate) {
    // A new source begins at the default rate.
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
    if (seconds <= 0) return;
    this.timer = setInterval(() => {
      if (!this.attached) return;
      this.tell('timeUpdate', {
        currentTime: this.currentTime,
        bufferedPosition: this.bufferedPosition,
        currentLiveTimestamp: null,
        currentOffsetFromLive: null,
      });
    }, seconds * 1000);
  }
}
