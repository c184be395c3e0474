// The platform's video player for tests: it does what it is told, and tells what the test makes it tell.

type Listener = (event: Record<string, unknown>) => void;
type Source = { uri: string; headers?: Record<string, string> } | null;

class FakePlayer {
  source: Source = null;
  currentTime = 0;
  playbackRate = 1;
  muted = false;
  wantsPlay = false;
  keepScreenOnWhilePlaying = true;
  status = 'idle';
  duration = 0;
  availableAudioTracks: { id: string; language: string }[] = [];
  availableSubtitleTracks: { id: string; language: string }[] = [];
  audioTrack: { id: string } | null = null;
  subtitleTrack: { id: string } | null = null;
  videoTrack = null;
  listeners: [string, Listener][] = [];
  replace(source: Source) {
    this.source = source;
    this.currentTime = 0;
  }
  play() {
    this.wantsPlay = true;
  }
  pause() {
    this.wantsPlay = false;
  }
  release() {}
  addListener(name: string, listener: Listener) {
    const entry: [string, Listener] = [name, listener];
    this.listeners.push(entry);
    return { remove: () => this.listeners.splice(this.listeners.indexOf(entry), 1) };
  }
  tell(name: string, event: Record<string, unknown> = {}) {
    for (const [of, listener] of [...this.listeners]) if (of === name) listener(event);
  }
  /** The source plays, from where it was told to begin. */
  start(duration = 1000) {
    this.status = 'readyToPlay';
    this.tell('sourceLoad', { duration });
    this.tell('statusChange', { status: 'readyToPlay' });
    this.tell('playingChange', { isPlaying: this.wantsPlay });
  }
  /** It stands still to load more. */
  wait() {
    this.tell('statusChange', { status: 'loading' });
  }
  reach(seconds: number) {
    this.currentTime = seconds;
    this.tell('timeUpdate', { currentTime: seconds, bufferedPosition: seconds + 20 });
  }
  fail(message: string) {
    this.tell('statusChange', { status: 'error', error: { message } });
  }
}

export const platform = { player: null as FakePlayer | null, switchesTracks: true };

export const player = (): FakePlayer => {
  if (!platform.player) throw new Error('nothing was loaded');
  return platform.player;
};

/** In place of the platform's module. */
export const platformVideo = {
  createVideoPlayer: () => {
    platform.player = new FakePlayer();
    return platform.player;
  },
  replaceSource: (player: FakePlayer, source: Source) => player.replace(source),
  setAudioPassthrough: () => true,
  receiverCodecs: () => [],
  isPictureInPictureSupported: () => false,
  get switchesFileTracks() {
    return platform.switchesTracks;
  },
};
