type Listener = (event: Record<string, unknown>) => void;

/** A player that loads for a moment and then plays as time passes, for tests of more than one device. */
export class PlayingVideo {
  source: { uri: string } | null = null;
  playbackRate = 1;
  muted = false;
  keepScreenOnWhilePlaying = true;
  availableAudioTracks = [];
  availableSubtitleTracks = [];
  audioTrack = null;
  subtitleTrack = null;
  videoTrack = null;
  /** Milliseconds to load. */
  static loadMs = 30;
  static current: PlayingVideo | null = null;
  seeks = 0;
  private listeners: [string, Listener][] = [];
  private position = 0;
  private since: number | null = null;
  private wantsPlay = false;
  private isReady = false;

  constructor() {
    PlayingVideo.current = this;
  }
  get currentTime() {
    return this.position + (this.since === null ? 0 : ((Date.now() - this.since) / 1000) * this.playbackRate);
  }
  set currentTime(seconds: number) {
    if (this.isReady) this.seeks++;
    this.position = seconds;
    if (this.since !== null) this.since = Date.now();
  }
  get isPlaying() {
    return this.since !== null;
  }
  private run(plays: boolean) {
    if (plays === this.isPlaying) return;
    this.position = this.currentTime;
    this.since = plays ? Date.now() : null;
    this.tell('playingChange', { isPlaying: plays });
  }
  replace(source: { uri: string } | null) {
    this.run(false);
    this.source = source;
    this.position = 0;
    this.isReady = false;
    if (source) this.load();
  }
  /** Stands still to load, as after a lost line. */
  load(ms = PlayingVideo.loadMs) {
    const { source } = this;
    if (this.isPlaying) {
      this.position = this.currentTime;
      this.since = null;
    }
    this.tell('statusChange', { status: 'loading' });
    setTimeout(() => {
      if (source !== this.source) return;
      if (!this.isReady) this.tell('sourceLoad', { duration: 5400 });
      this.isReady = true;
      this.tell('statusChange', { status: 'readyToPlay' });
      this.run(this.wantsPlay);
    }, ms);
  }
  play() {
    this.wantsPlay = true;
    if (this.isReady) this.run(true);
  }
  pause() {
    this.wantsPlay = false;
    this.run(false);
  }
  release() {}
  addListener(name: string, listener: Listener) {
    const entry: [string, Listener] = [name, listener];
    this.listeners.push(entry);
    return { remove: () => this.listeners.splice(this.listeners.indexOf(entry), 1) };
  }
  private tell(name: string, event: Record<string, unknown>) {
    for (const [of, listener] of [...this.listeners]) if (of === name) listener(event);
  }
}

/** In place of the platform's module. */
export const playingVideos = {
  createVideoPlayer: () => new PlayingVideo(),
  replaceSource: (player: PlayingVideo, source: Parameters<PlayingVideo['replace']>[0]) =>
    player.replace(source),
  setAudioPassthrough: () => true,
  receiverCodecs: () => [],
  isPictureInPictureSupported: () => false,
  switchesFileTracks: false,
};
