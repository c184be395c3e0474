import { useSessionStore } from '@/accounts/session';
import { localFileFor } from '@/downloads/lookups';
import { useDownloadsStore } from '@/downloads/store';
import type { ExternalPlayRequest, LivePlayRequest } from '@/iptv/playRequests';
import { useOnlineStore } from '@/net/reachability';
import { onAppState } from '@/platform/appState';
import { onMustPause } from '@/platform/notInFront';
import { controlGate, groupAutoplays, inGroupPlay, togglePauses } from '@/playback/groupGates';
import { endPlaysNext, nextUpModeOf, nextUpStartsAt } from '@/playback/nextUp';
import { installPlayer, type PlayRequest, type VideoPlayback } from '@/playback/players';
import type { ProgressEvent } from '@/playback/reports';
import { refreshAfterPlayback } from '@/playback/staleLists';
import { isLive, type NowPlaying, playerState, setPlayerState, usePlayerStore } from '@/playback/store';
import { secondsToTicks } from '@/playback/ticks';
import { usePlaybackSettings } from '@/settings/playback';
import { isTV } from '@/theme/flags';
import { AutoSkip } from './autoSkip';
import { getEngine } from './engine';
import type { EngineEvent } from './engineEvents';
import { keepGoing } from './keepGoing';
import { videoPosition } from './snapshot';
import type { VideoSource } from './source';
import { ExternalTitle } from './sources/externalTitle';
import { LiveChannel } from './sources/liveChannel';
import { ServerTitle } from './sources/serverTitle';
import { GOES_ON_WITHIN_MS, Stage } from './stage';

/** A seek never lands on the very end, where the title would be over. */
const END_GAP_S = 0.5;
const REFRESH_LATER_MS = 1500;

/** The controls of all that is watched, and what happens by itself while it plays. */
export class VideoSession implements VideoPlayback {
  private readonly engine = getEngine();
  private readonly stage = new Stage();
  private readonly autoSkip = new AutoSkip((seconds) => this.moveTo(this.beforeEnd(seconds)));
  private dismissal: { itemId: string | undefined; at: number } | null = null;
  private stall: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    this.engine.subscribe((event) => this.onEngine(event));
    onAppState((state) => {
      if (state !== 'background') return;
      // A TV's start page covers the picture, and from there the remote can't stop the sound.
      if (isTV) this.engine.unlessSmall(() => this.pause());
      this.reportNow('Background');
    });
    onMustPause(() => this.pause());
    keepGoing(GOES_ON_WITHIN_MS);
    usePlayerStore.subscribe(({ playing, status }) => this.watchStall(playing && status === 'buffering'));
    useSessionStore.subscribe(({ session }, { session: before }) => {
      const moved = session?.serverId === before?.serverId && session?.serverUrl !== before?.serverUrl;
      if (moved) this.stage.followServer();
    });
    useOnlineStore.subscribe(({ reachable }, before) => {
      if (reachable && before.reachable === false) this.stage.followServer();
    });
    useDownloadsStore.subscribe(({ records }, before) => {
      const id = playerState().now?.item.Id;
      if (id && records[id] !== before.records[id]) this.switchToDownload();
    });
  }

  // Starting: each kind of title has its source, and a new kind needs no more than to be started

  start(source: VideoSource): Promise<void> {
    return this.stage.start(source);
  }
  play(request: PlayRequest): Promise<void> {
    return this.stage.start(new ServerTitle(request), { autoplay: request.autoplay });
  }
  async playLive(request: LivePlayRequest): Promise<void> {
    await this.start(new LiveChannel(request));
  }
  async playExternal(request: ExternalPlayRequest): Promise<void> {
    await this.start(new ExternalTitle(request));
  }

  stop(): Promise<void> {
    return this.stage.stop();
  }
  retry(): void {
    this.stage.retry();
  }

  /** A title that streams goes on from its file once that is here. */
  private switchToDownload(): void {
    const { now, status, presentation } = playerState();
    if (!now || !this.stage.source?.hasMoved || status === 'error' || status === 'ended' || inGroupPlay())
      return;
    const { item, queue } = now;
    if (!localFileFor(item.Id)) return;
    const request = { item, queue, startPositionTicks: secondsToTicks(videoPosition()) };
    void this.stage.start(new ServerTitle(request), { presentation, autoplay: this.engine.wantsPlay });
  }

  // Controls. A group may take over those that it must hear of

  /** Controls that no group can take over: with them the group drives this device. */
  readonly direct = {
    play: () => this.engine.play(),
    pause: () => this.engine.pause(),
    seek: (seconds: number) => this.moveTo(seconds),
    rate: (rate: number) => {
      this.engine.setRate(rate);
      setPlayerState({ rate });
    },
    position: videoPosition,
  };

  togglePlay(): void {
    if (togglePauses(playerState().playing)) this.pause();
    else this.resume();
  }

  resume(): void {
    // After a failure there is nothing loaded to go on with.
    if (playerState().status === 'error') this.retry();
    else if (!controlGate.intercept({ action: 'play' })) this.direct.play();
  }

  pause(): void {
    if (!controlGate.intercept({ action: 'pause' })) this.direct.pause();
  }

  seekTo(seconds: number): void {
    if (isLive(playerState().now)) return;
    const target = Math.max(0, this.beforeEnd(seconds));
    if (controlGate.intercept({ action: 'seek', position: target })) return;
    this.moveTo(target);
    this.autoSkip.sought(target);
  }

  skip(seconds: number): void {
    this.seekTo(videoPosition() + seconds);
  }

  setRate(rate: number): void {
    if (!controlGate.intercept({ action: 'rate', rate })) this.direct.rate(rate);
  }

  setMuted(muted: boolean): void {
    if (muted === playerState().muted) return;
    this.engine.setMuted(muted);
    setPlayerState({ muted });
    this.reportNow('VolumeChange');
  }

  toggleMuted(): void {
    this.setMuted(!playerState().muted);
  }

  startPip(): void {
    this.engine.startPip();
  }

  get pipSupported(): boolean {
    return this.engine.pipSupported;
  }

  private beforeEnd(seconds: number): number {
    const { duration } = playerState();
    return duration > 0 ? Math.min(seconds, duration - END_GAP_S) : seconds;
  }

  private moveTo(position: number): void {
    setPlayerState({ position });
    if (!this.stage.moveAlong(position)) this.engine.seekTo(position);
    this.reportNow('Seek');
  }

  // What is seen and heard of the title

  async selectAudio(index: number): Promise<void> {
    const plan = playerState().now?.plan;
    if (!plan || plan.audioIndex === index) return;
    if (!this.stage.source?.tracks.selectAudio?.(index)) await this.stage.reload({ audioIndex: index });
    this.reportNow('AudioTrackChange');
  }

  selectSubtitle(index: number | null): Promise<void> {
    return this.stage.subtitles.select(index);
  }

  selectEmbeddedAudio(id: string): void {
    this.stage.source?.tracks.selectEmbeddedAudio?.(id);
  }

  selectEmbeddedSubtitle(id: string | null): void {
    this.stage.source?.tracks.selectEmbeddedSubtitle?.(id);
  }

  /** Bits per second; null for what the settings allow. */
  async setQuality(bitrateChoice: number | null): Promise<void> {
    const { now } = playerState();
    if (now && now.bitrateChoice !== bitrateChoice) await this.stage.reload({ bitrateChoice });
  }

  /** One of the qualities that a provider's title names; null for its own. */
  async setExternalQuality(qualityId: string | null): Promise<void> {
    const { external } = playerState().now ?? {};
    if (!external) return;
    const { qualities = [], mainQuality = null } = external;
    const isKnown = qualityId === null || qualities.some(({ id }) => id === qualityId);
    const isOther = (external.qualityId ?? mainQuality) !== (qualityId ?? mainQuality);
    if (isKnown && isOther) await this.stage.reload({ qualityId });
  }

  // Before and after the title

  next(): void {
    void this.playNext();
  }

  /** Only channels have one before them. */
  previous(): void {
    this.zapTo(this.stage.source?.previous?.());
  }

  /** To the channel so many places on. */
  zap(step: number): void {
    const { live } = playerState().now ?? {};
    if (!live || live.channels.length < 2) return;
    const { length } = live.channels;
    this.playChannelAt((((live.index + step) % length) + length) % length);
  }

  playChannelAt(index: number): void {
    const { live } = playerState().now ?? {};
    if (live && index !== live.index) this.zapTo(new LiveChannel({ ...live, index }));
  }

  private zapTo(source: VideoSource | null | undefined): void {
    if (source) void this.stage.start(source, { presentation: playerState().presentation });
  }

  dismissNext(at: number): void {
    const { now } = playerState();
    this.dismissal = now && { itemId: now.item.Id, at };
  }

  async playNext(): Promise<void> {
    const { now, duration, presentation } = playerState();
    const next = this.stage.source?.next();
    if (!now || !next) return;
    const credits = nextUpModeOf(now) === 'credits' ? nextUpStartsAt(now.segments, duration) : null;
    const isWatched = credits !== null && videoPosition() >= credits;
    await this.stage.start(next, { watchedTicks: isWatched ? now.item.RunTimeTicks : null, presentation });
  }

  private onEnded(now: NowPlaying): void {
    if (this.stage.source?.endless) {
      this.stage.broke('ended');
      return;
    }
    const { duration } = playerState();
    const mode = nextUpModeOf(now);
    const playsNext = endPlaysNext({
      mode,
      autoplay: (usePlaybackSettings.getState().autoplayNext || !!now.continues) && groupAutoplays(),
      hasNext: !!now.next,
      startsAt: nextUpStartsAt(now.segments, duration, mode),
      dismissedAt: this.dismissal?.itemId === now.item.Id ? (this.dismissal?.at ?? null) : null,
    });
    if (playsNext) {
      void this.playNext();
      return;
    }
    setPlayerState({ status: 'ended', playing: false });
    if (!controlGate.active) void this.stop();
  }

  // Reports

  reportNow(event: ProgressEvent = 'TimeUpdate'): void {
    this.stage.source?.tick?.(event);
  }

  /** The player was made small: what the screens behind it show may be old. */
  refreshLists(): void {
    this.reportNow();
    setTimeout(() => refreshAfterPlayback('Video', playerState().now?.item), REFRESH_LATER_MS);
  }

  // What the engine tells

  private onEngine(event: EngineEvent): void {
    const { now, status, playing } = playerState();
    if (!now) return;
    switch (event.type) {
      case 'status':
        if (event.status === 'error') this.stage.broke('error', event.error);
        else if (status === 'error') return;
        else if (event.status === 'ready') {
          this.stage.begun();
          setPlayerState({ status: 'ready' });
        } else if (event.status === 'loading' && status !== 'loading') {
          setPlayerState({ status: 'buffering' });
          this.stage.moveAlong();
        }
        return;
      case 'playing':
        if (event.playing === playing) return;
        setPlayerState({ playing: event.playing });
        this.reportNow(event.playing ? 'Unpause' : 'Pause');
        return;
      case 'time':
        setPlayerState({ position: event.position, buffered: event.buffered });
        this.autoSkip.at(event.position);
        return;
      case 'duration':
        if (event.duration > 0 && !isLive(now)) setPlayerState({ duration: event.duration });
        return;
      case 'embedded':
        this.stage.source?.tracks.found(event.tracks);
        return;
      case 'ended':
        this.onEnded(now);
        return;
      case 'rate':
        setPlayerState({ rate: event.rate });
        return;
      case 'muted':
        setPlayerState({ muted: event.muted });
        return;
      case 'pip':
        setPlayerState({ pip: event.active });
        return;
      case 'video':
        setPlayerState({ video: event.video });
    }
  }

  private watchStall(stands: boolean): void {
    const patience = this.stage.source?.patienceMs;
    if (stands && patience) this.stall ??= setTimeout(() => this.stage.broke('stalled'), patience);
    else {
      clearTimeout(this.stall);
      this.stall = undefined;
    }
  }
}

let session: VideoSession | null = null;
export function videoSession(): VideoSession {
  session ??= new VideoSession();
  return session;
}
installPlayer('video', videoSession);
