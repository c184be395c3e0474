import { useSessionStore } from '@/accounts/session';
import type { ExternalPlayRequest, LivePlayRequest } from '@/iptv/playRequests';
import { reportNetworkError, useOnlineStore } from '@/net/reachability';
import { onAppState } from '@/platform/appState';
import { keepRunning, onMustPause } from '@/platform/notInFront';
import { diag, errorText as logText } from '@/playback/diag';
import { controlGate, groupAutoplays, playRouter } from '@/playback/groupGates';
import { endPlaysNext, nextUpModeOf, nextUpStartsAt } from '@/playback/nextUp';
import { installPlayer } from '@/playback/players';
import { refreshAfterPlayback } from '@/playback/staleLists';
import { isLive, type NowPlaying, playerState, setPlayerState, usePlayerStore } from '@/playback/store';
import { dolbyAudioFallback } from '@/playback/streamPlan';
import { secondsToTicks } from '@/playback/ticks';
import { usePlaybackSettings } from '@/settings/playback';
import { isTV } from '@/theme/flags';
import type { EngineEvent } from './engineEvents';
import { VideoLoading } from './loading';
import { streamErrorText } from './titleInfo';

const REFRESH_LATER_MS = 1500;
/** After more than this nobody waits any more for a title that broke: it must not start in the night. */
const GOES_ON_WITHIN_MS = 120_000;

/** Plays all that is watched, and keeps the player store and the server up to date. */
export class VideoSession extends VideoLoading {
  private dismissal: { itemId: string | undefined; at: number } | null = null;
  /** The stream address after whose failure the title was already asked for anew. */
  private recovered: string | null = null;

  constructor() {
    super();
    this.engine.subscribe((event) => this.onEngine(event));
    onAppState((state) => {
      if (state !== 'background') return;
      // A TV's start page covers the picture, and from there the remote can't stop the sound.
      if (isTV && !this.pipSupported) this.pause();
      this.reportNow('Background');
    });
    onMustPause(() => this.pause());
    usePlayerStore.subscribe(({ playing, status }) =>
      keepRunning('video', playing || status === 'loading' || status === 'buffering'),
    );
    useSessionStore.subscribe(({ session }, { session: before }) => {
      const moved = session?.serverId === before?.serverId && session?.serverUrl !== before?.serverUrl;
      if (moved) this.followServer();
    });
    useOnlineStore.subscribe(({ reachable }, before) => {
      if (reachable && before.reachable === false) this.followServer();
    });
  }

  // Live channels and titles of other providers: none can be added yet, so there is never one to move in

  async playLive(_request: LivePlayRequest): Promise<void> {
    throw new Error('Live TV does not play in this version yet.');
  }
  async playExternal(_request: ExternalPlayRequest): Promise<void> {
    throw new Error('This does not play in this version yet.');
  }
  /** To the channel so many places on. */
  zap(_step: number): void {}
  playChannelAt(_index: number): void {}
  /** Null for the stream's own. */
  setExternalQuality(_id: string | null): void {}

  /** The player was made small: what the screens behind it show may be old. */
  refreshLists(): void {
    this.reportNow();
    setTimeout(() => refreshAfterPlayback('Video', playerState().now?.item), REFRESH_LATER_MS);
  }

  /** After a failure there is nothing loaded to go on with. */
  override resume(): void {
    if (playerState().status === 'error') this.retry();
    else super.resume();
  }

  // The next title

  next(): void {
    void this.playNext();
  }

  /** Only channels have one before them. */
  previous(): void {
    if (playerState().now?.live) this.zap(-1);
  }

  dismissNext(at: number): void {
    const { now } = playerState();
    this.dismissal = now && { itemId: now.item.Id, at };
  }

  async playNext(): Promise<void> {
    const { now, duration, presentation } = playerState();
    if (now?.live) this.zap(1);
    if (!now?.next) return;
    const { item, next, queue, segments, continues } = now;
    const rest = queue[0]?.Id === next.Id ? queue.slice(1) : [];
    const request = playRouter.route({ item: next, queue: rest, startPositionTicks: 0 }, 'next');
    if (!request) return;
    const credits = nextUpModeOf(now) === 'credits' ? nextUpStartsAt(segments, duration) : null;
    const watched = credits !== null && this.position() >= credits;
    const watchedTicks = watched ? item.RunTimeTicks : null;
    await this.start(request, { watchedTicks, continues, presentation });
  }

  private onEnded(now: NowPlaying): void {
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

  // What the engine tells

  private onEngine(event: EngineEvent): void {
    const { now, status, playing } = playerState();
    if (!now) return;
    switch (event.type) {
      case 'status':
        if (event.status === 'error') this.onError(event.error);
        else if (status === 'error') return;
        else if (event.status === 'ready') setPlayerState({ status: 'ready' });
        else if (event.status === 'loading' && status !== 'loading') setPlayerState({ status: 'buffering' });
        return;
      case 'playing':
        if (event.playing === playing) return;
        setPlayerState({ playing: event.playing });
        this.reportNow(event.playing ? 'Unpause' : 'Pause');
        return;
      case 'time':
        setPlayerState({ position: event.position, buffered: event.buffered });
        this.autoSkipAt(event.position);
        return;
      case 'duration':
        if (event.duration > 0 && !isLive(now)) setPlayerState({ duration: event.duration });
        return;
      case 'embedded':
        if (now.live || now.external) this.streamTracks.onTracks(event.tracks);
        else this.onFileTracks(event.tracks);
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

  // A stream that breaks

  private onError(message: string | undefined): void {
    diag('video', 'error', { message: message ? logText(message) : '' });
    if (this.recoverAfterAddressSwitch() || this.retryWithAacAudio()) return;
    if (this.engine.wantsPlay) this.failedAt = Date.now();
    setPlayerState({ status: 'error', error: streamErrorText(), playing: false });
    void this.reports.end(secondsToTicks(this.position()));
    // The server may have moved: the session then takes its new address, and the title goes on from there.
    reportNetworkError();
  }

  /** The server answers again, or at another address. What plays well goes on; what stands still is asked for anew. */
  private followServer(): void {
    const { now, status } = playerState();
    if (now?.kind === 'audio') return;
    if (status === 'error') {
      if (Date.now() - this.failedAt < GOES_ON_WITHIN_MS) this.retry();
    } else if (now && (status === 'loading' || status === 'buffering')) this.recoverAfterAddressSwitch();
    else if (status === 'loading') this.retry();
  }

  private recoverAfterAddressSwitch(): boolean {
    const { url, isLocal } = playerState().now?.plan ?? {};
    const { session } = useSessionStore.getState();
    if (!url || isLocal || !session || url.startsWith(`${session.serverUrl}/`)) return false;
    if (this.recovered === url) return false;
    this.recovered = url;
    void this.reload();
    return true;
  }

  private retryWithAacAudio(): boolean {
    const { now } = playerState();
    if (!now?.item.Id || this.aacAudioItem === now.item.Id || !dolbyAudioFallback(now.plan)) return false;
    this.aacAudioItem = now.item.Id;
    void this.reload();
    return true;
  }
}

let session: VideoSession | null = null;
export function videoSession(): VideoSession {
  session ??= new VideoSession();
  return session;
}
installPlayer('video', videoSession);
