import { useSessionStore } from '@/accounts/session';
import { useDownloadsStore } from '@/downloads/store';
import type { ExternalPlayRequest, LivePlayRequest } from '@/iptv/playRequests';
import { useOnlineStore } from '@/net/reachability';
import { onAppState } from '@/platform/appState';
import { onHeadphonesOut, onWindowClosed } from '@/platform/notInFront';
import { controlGate, inGroupPlay, togglePauses } from '@/playback/groupGates';
import { keepGoing } from '@/playback/keepGoing';
import { installPlayer, type PlayRequest, type VideoPlayback } from '@/playback/players';
import type { ProgressEvent } from '@/playback/reports';
import { refreshAfterPlayback } from '@/playback/staleLists';
import { isLive, playerState, setPlayerState } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { AutoSkip } from './autoSkip';
import { getEngine } from './engine';
import { followEngine } from './followEngine';
import { PlaysOn } from './playsOn';
import { videoPosition } from './snapshot';
import type { VideoSource } from './source';
import { ExternalTitle } from './sources/externalTitle';
import { LiveChannel } from './sources/liveChannel';
import { PeerFile, type SharedFile } from './sources/peerFile';
import { ServerTitle } from './sources/serverTitle';
import { type Entrance, Stage } from './stage';

/** A seek never lands on the very end, where the title would be over. */
const END_GAP_S = 0.5;
const REFRESH_LATER_MS = 1500;

/** The controls of all that is watched, and what happens by itself while it plays. */
class VideoSession implements VideoPlayback {
  private readonly engine = getEngine();
  private readonly stage = new Stage();
  private readonly autoSkip = new AutoSkip((seconds) => this.moveTo(this.beforeEnd(seconds)));
  private readonly playsOn = new PlaysOn(this.stage);

  constructor() {
    followEngine(this.stage, {
      time: (position) => this.autoSkip.at(position),
      ended: () => this.playsOn.ended(),
    });
    // Music has its own rules for when nobody watches.
    const pauseFilm = () => {
      if (playerState().owner === 'video') this.pause();
    };
    onAppState((state) => {
      if (state !== 'background') return;
      // A TV's start page covers the picture, and from there the remote can't stop the sound.
      if (isTV) this.engine.smallWindow.unlessOpen(pauseFilm);
      this.reportNow('Background');
    });
    onHeadphonesOut(pauseFilm);
    onWindowClosed(pauseFilm);
    keepGoing('video');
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

  start(source: VideoSource, entrance?: Entrance): Promise<void> {
    return this.stage.start(source, entrance);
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
  /** Waits for the others in the room. */
  playShared(file: SharedFile): Promise<void> {
    return this.start(new PeerFile(file), { autoplay: false });
  }

  stop(): Promise<void> {
    return this.stage.stop();
  }
  retry(): void {
    this.stage.retry();
  }

  /** A title that streams goes on from its file once that is here. */
  private switchToDownload(): void {
    const { status } = playerState();
    const canSwitch = status !== 'error' && status !== 'ended' && !inGroupPlay();
    if (canSwitch && this.stage.source?.hasFile?.()) void this.stage.reload();
  }

  // Controls. A group may take over those that it must hear of

  /** Controls that no group can take over: with them the group drives this device. */
  readonly direct = {
    play: () => this.stage.play(),
    pause: () => this.stage.pause(),
    seek: (seconds: number) => this.moveTo(seconds),
    /** `shown`: what the viewer chose, while a group makes this player a little faster or slower. */
    rate: (rate: number, shown = rate) => {
      this.engine.setRate(rate);
      setPlayerState({ rate: shown });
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
    this.seekTo(controlGate.placeFor(videoPosition()) + seconds);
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
    this.engine.smallWindow.open();
  }

  get pipSupported(): boolean {
    return this.engine.smallWindow.isSupported;
  }

  private beforeEnd(seconds: number): number {
    const { duration } = playerState();
    return duration > 0 ? Math.min(seconds, duration - END_GAP_S) : seconds;
  }

  private moveTo(position: number): void {
    // A group keeps a title that has ended open, and may go back in it.
    const hasEnded = playerState().status === 'ended';
    setPlayerState({ position, ...(hasEnded && { status: 'ready' }) });
    if (!this.stage.moveAlong(position)) this.engine.seekTo(position);
    this.reportNow('Seek');
  }

  // What is seen and heard of the title

  async selectAudio(index: number): Promise<void> {
    const plan = playerState().now?.plan;
    const { source, isReloading } = this.stage;
    if (!plan || (plan.audioIndex === index && !isReloading)) return;
    if (isReloading || !source?.tracks.selectAudio?.(index)) await this.stage.reload({ audioIndex: index });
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
    const isOther = now?.bitrateChoice !== bitrateChoice || this.stage.isReloading;
    if (now && isOther) await this.stage.reload({ bitrateChoice });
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

  /** By its place in the list that is zapped through. */
  playChannelAt(index: number): void {
    const { live } = playerState().now ?? {};
    if (live && index !== live.index) this.zapTo(new LiveChannel({ ...live, index }));
  }

  private zapTo(source: VideoSource | null | undefined): void {
    if (source) void this.stage.start(source);
  }

  dismissNext(at: number): void {
    this.playsOn.dismiss(at);
  }

  playNext(): Promise<void> {
    return this.playsOn.next();
  }

  // Reports

  reportNow(event: ProgressEvent = 'TimeUpdate'): void {
    // What is still on its way has no place yet.
    if (playerState().now) this.stage.source?.tick?.(event);
  }

  /** The player was made small: what the screens behind it show may be old. */
  refreshLists(): void {
    this.reportNow();
    setTimeout(() => refreshAfterPlayback('Video', playerState().now?.item), REFRESH_LATER_MS);
  }
}

let session: VideoSession | null = null;
export function videoSession(): VideoSession {
  session ??= new VideoSession();
  return session;
}
installPlayer('video', videoSession);
