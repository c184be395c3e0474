import { diag } from '@/basics/diag';
import { whenInFront } from '@/platform/appState';
import { device } from '@/platform/device';
import {
  createVideoPlayer,
  replaceSource,
  setAudioPassthrough,
  type VideoPlayer,
  type VideoPlayerStatus,
} from '@/platform/video';
import { liteNow } from '@/settings/lite';
import { usePlaybackSettings } from '@/settings/playback';
import { nativeBufferOptions } from './buffers';
import { fromPlayerTracks, playerTrackId } from './embeddedTracks';
import { type EngineEvent, type EngineSource, videoInfo } from './engineEvents';
import { SmallWindow } from './smallWindow';
import { sourceHeaders } from './streamHeaders';

const TIME_EVERY_S = 0.5;
/** A player this near to the wanted start is left where it stands. */
const START_TOLERANCE_S = 0.5;
const SAME_RATE = 0.001;
const STATUS = { idle: 'idle', loading: 'loading', readyToPlay: 'ready', error: 'error' } as const;

/** Drives the platform's one video player, and tells what it does. */
export class NativeEngine {
  private player: VideoPlayer | null = null;
  private subscriptions: { remove(): void }[] = [];
  private readonly listeners = new Set<(event: EngineEvent) => void>();
  private readonly playerListeners = new Set<() => void>();
  /** Where the source is to begin, until it is ready. */
  private pendingStart: number | null = null;
  private status: VideoPlayerStatus = 'idle';
  /** Plays, or would if it didn't have to load. */
  private playing = false;
  private playWanted = false;
  private rate = 1;
  /** Not between two titles, when the player has nothing to tell. */
  private loaded = false;
  readonly smallWindow = new SmallWindow();
  /** Until where the source is loaded. */
  private buffered = 0;
  /** The audio track that was chosen for this source. */
  private audioId: string | null = null;
  private passthrough = false;

  subscribe(listener: (event: EngineEvent) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  private tell(event: EngineEvent): void {
    if (!this.loaded && event.type !== 'pip') return;
    for (const listener of this.listeners) listener(event);
  }

  /** Makes the player, and a place for its picture, before there is anything to play. */
  prepare(): void {
    if (!this.player) this.makePlayer();
  }

  load(source: EngineSource): void {
    const player = this.player ?? this.makePlayer();
    const { uri, isHls, startSeconds, title, subtitle, artworkUri } = source;
    const headers = sourceHeaders(source);
    this.loaded = true;
    this.audioId = null;
    this.buffered = startSeconds;
    this.pendingStart = startSeconds;
    this.playing = false;
    this.playWanted = source.autoplay !== false;
    this.keepScreenOn(this.playWanted);
    if (!this.playWanted) player.pause();
    player.bufferOptions = nativeBufferOptions(source, device.totalMemory, liteNow(), device.heapLimit);
    replaceSource(player, {
      uri,
      contentType: isHls ? 'hls' : 'progressive',
      metadata: { title, artist: subtitle ?? '', ...(artworkUri && { artwork: artworkUri }) },
      ...(Object.keys(headers).length && { headers }),
    });
    // Told at once, the player fetches nothing of the beginning, and the server converts nothing twice.
    if (startSeconds > START_TOLERANCE_S) player.currentTime = startSeconds;
  }

  /**
   * Takes a title off before the next one. Behind other apps Android lets a player go on, but none begin: so it stays, and
   * isn't even paused. Pause it if no next title comes.
   */
  clear(): void {
    this.loaded = false;
    this.pendingStart = null;
    this.playWanted = false;
    this.playing = false;
    this.smallWindow.playing = this.playing;
    this.player?.replace(null);
  }

  unload(): void {
    this.loaded = false;
    this.pendingStart = null;
    this.playWanted = false;
    const { player } = this;
    if (!player) return;
    for (const subscription of this.subscriptions) subscription.remove();
    this.subscriptions = [];
    this.player = null;
    this.status = 'idle';
    this.playing = false;
    this.smallWindow.playing = this.playing;
    for (const listener of this.playerListeners) listener();
    try {
      player.pause();
      player.release();
    } catch {
      // it is gone either way
    }
  }

  play(): void {
    this.player?.play();
    this.wantPlay(true);
  }

  pause(): void {
    this.player?.pause();
    this.wantPlay(false);
  }

  private wantPlay(wanted: boolean): void {
    this.playWanted = wanted;
    this.keepScreenOn(wanted);
    // A player that stands still to load tells only once it plays, and of a pause nothing.
    const goesOn = this.status === 'loading' && this.pendingStart === null;
    if (goesOn || !wanted) this.tellPlaying(wanted);
  }

  get wantsPlay(): boolean {
    return this.playWanted;
  }

  seekTo(seconds: number): void {
    const to = Math.max(0, seconds);
    if (this.pendingStart !== null) this.pendingStart = to;
    if (to < this.position || to > this.buffered) this.buffered = to;
    if (this.player) this.player.currentTime = to;
  }

  setRate(rate: number): void {
    this.rate = rate;
    if (this.player) this.player.playbackRate = rate;
  }

  setMuted(muted: boolean): void {
    if (this.player) this.player.muted = muted;
  }

  get position(): number {
    return this.loaded ? (this.pendingStart ?? this.player?.currentTime ?? 0) : 0;
  }

  /** Whether a receiver gets the sound undecoded. A change of the setting waits for the next player. */
  get sendsUndecoded(): boolean {
    return this.player ? this.passthrough : usePlaybackSettings.getState().audioPassthrough;
  }

  /** Switches the tracks inside the playing file. */
  readonly embedded = {
    selectAudio: (id: string): void => {
      const { player } = this;
      const track = player?.availableAudioTracks.find((it, place) => playerTrackId(it, place) === id);
      if (!player || !track) return;
      this.audioId = id;
      player.audioTrack = track;
    },
    selectSubtitle: (id: string | null): void => {
      const { player } = this;
      const track = player?.availableSubtitleTracks.find((it, place) => playerTrackId(it, place) === id);
      if (player && (track || id === null)) player.subtitleTrack = track ?? null;
    },
  };

  // For the surface that shows the picture

  readonly currentPlayer = (): VideoPlayer | null => this.player;

  readonly subscribePlayer = (listener: () => void): (() => void) => {
    this.playerListeners.add(listener);
    return () => this.playerListeners.delete(listener);
  };

  /** Left to itself the player keeps it on for a title that broke, or was paused as it loaded: all night. */
  private keepScreenOn(on: boolean): void {
    const { player } = this;
    if (player && player.keepScreenOnWhilePlaying !== on) player.keepScreenOnWhilePlaying = on;
  }

  /** Android keeps the screen on for the views that it had when the player began to play. */
  pictureShown(): void {
    if (!this.player?.keepScreenOnWhilePlaying || !this.playing) return;
    this.player.keepScreenOnWhilePlaying = false;
    this.player.keepScreenOnWhilePlaying = true;
  }

  pipChanged(active: boolean): void {
    this.smallWindow.isOpen = active;
    this.tell({ type: 'pip', active });
  }

  // The player and its reports

  private makePlayer(): VideoPlayer {
    this.passthrough = this.sendsUndecoded;
    const player = createVideoPlayer();
    const choice = this.passthrough;
    const applied = setAudioPassthrough(player, choice);
    const mode = applied ? (choice ? 'passthrough' : 'pcm') : 'system';
    diag('video', 'audio-output', { mode, choice, applied });
    player.timeUpdateEventInterval = TIME_EVERY_S;
    player.audioMixingMode = 'doNotMix';
    player.preservesPitch = true;

    const tellTracks = () => this.tellTracks(player);
    this.subscriptions = [
      player.addListener('statusChange', ({ status, error }) => this.onStatus(status, error?.message)),
      player.addListener('playingChange', ({ isPlaying }) => this.onPlaying(isPlaying)),
      player.addListener('timeUpdate', ({ currentTime, bufferedPosition }) => {
        if (this.pendingStart !== null) return;
        // While it loads after a jump the player tells nothing.
        if (bufferedPosition > 0) this.buffered = bufferedPosition;
        this.tell({ type: 'time', position: currentTime, buffered: Math.max(currentTime, this.buffered) });
      }),
      player.addListener('sourceLoad', ({ duration }) => this.tellSource(player, duration)),
      player.addListener('videoTrackChange', () => this.tellVideo(player)),
      player.addListener('availableAudioTracksChange', tellTracks),
      player.addListener('audioTrackChange', tellTracks),
      player.addListener('availableSubtitleTracksChange', tellTracks),
      player.addListener('subtitleTrackChange', tellTracks),
      player.addListener('playToEnd', () => {
        if (this.pendingStart === null) this.tell({ type: 'ended' });
      }),
      player.addListener('playbackRateChange', ({ playbackRate }) => {
        // Its own changes come back, rounded on Android.
        if (Math.abs(playbackRate - this.rate) > SAME_RATE) this.tell({ type: 'rate', rate: playbackRate });
      }),
      player.addListener('mutedChange', ({ muted }) => this.tell({ type: 'muted', muted })),
    ];
    // Both start a service. Behind other apps, where a group's film may begin, that would end the app.
    const remove = whenInFront(() => {
      player.staysActiveInBackground = true;
      player.showNowPlayingNotification = true;
    });
    this.subscriptions.push({ remove });
    this.player = player;
    this.rate = 1;
    for (const listener of this.playerListeners) listener();
    return player;
  }

  private onStatus(status: VideoPlayerStatus, error?: string): void {
    this.status = status;
    if (status === 'readyToPlay') this.begin();
    this.tell({ type: 'status', status: STATUS[status] ?? 'idle', error });
  }

  /** The source is ready: take it to its start, and play it if it is to play. */
  private begin(): void {
    const { player, pendingStart: start } = this;
    if (!player || start === null) return;
    this.pendingStart = null;
    // One with headers comes without "sourceLoad".
    this.tellSource(player, player.duration);
    if (Math.abs(player.currentTime - start) > START_TOLERANCE_S) player.currentTime = start;
    if (!this.playWanted) return;
    player.play();
    this.keepRate(player);
  }

  private onPlaying(playing: boolean): void {
    if (playing && this.player) this.keepRate(this.player);
    // To stand still while loading, or for a failure, is no pause.
    const stands = this.pendingStart !== null || this.status === 'loading' || this.status === 'error';
    if (!playing && this.playWanted && stands) return;
    this.playWanted = playing;
    if (playing) this.keepScreenOn(true);
    this.tellPlaying(playing);
  }

  private tellPlaying(playing: boolean): void {
    this.playing = playing;
    this.smallWindow.playing = this.playing;
    this.tell({ type: 'playing', playing });
  }

  private keepRate(player: VideoPlayer): void {
    if (player.playbackRate !== this.rate) player.playbackRate = this.rate;
  }

  private tellSource(player: VideoPlayer, duration: number): void {
    this.tell({ type: 'duration', duration });
    this.tellVideo(player);
    this.tellTracks(player);
  }

  private tellVideo(player: VideoPlayer): void {
    this.tell({ type: 'video', video: videoInfo(player.videoTrack) });
  }

  private tellTracks(player: VideoPlayer): void {
    if (player !== this.player) return;
    try {
      const { availableAudioTracks: audio, availableSubtitleTracks, subtitleTrack } = player;
      // The player still names the track that was chosen in the source before, while the new one sounds in its default.
      const chosen = audio.find((track, place) => playerTrackId(track, place) === this.audioId);
      const tracks = fromPlayerTracks(audio, chosen, availableSubtitleTracks, subtitleTrack);
      this.tell({ type: 'embedded', tracks });
    } catch {
      // the next change tells them
    }
  }
}

let engine: NativeEngine | null = null;
export function getEngine(): NativeEngine {
  engine ??= new NativeEngine();
  return engine;
}
