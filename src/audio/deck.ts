import { shortId, uriKind } from '@/basics/diag';
import {
  createMusicPlayer,
  type LockScreenButtons,
  type LockScreenSong,
  lockScreen,
  type MusicPlayer,
  type MusicStatus,
} from '@/platform/music';
import { DeckLog, tenth } from './deckLog';
import { StartWatcher } from './startWatcher';

/** `offset`: seconds of the song at which its stream begins. */
export type DeckTrack = { key: string; uri: string; offset?: number };

/** Positions and lengths are seconds of the song, never of the stream. */
export type DeckEvent =
  | {
      type: 'status';
      position: number;
      /** 0 when the player doesn't know it. */
      duration: number;
      playing: boolean;
      buffering: boolean;
      loaded: boolean;
    }
  /** Another song plays. `overlap`: over the end of the one before it. */
  | { type: 'track'; key: string; previousKey: string | null; at: number; overlap?: true }
  /** The last song is over. */
  | { type: 'ended' }
  | { type: 'failed'; message: string };

export type LockScreenInfo = Omit<LockScreenSong, 'offset'>;

const START_TOLERANCE_S = 0.5;
/** While a song loads, a place this far from its start is still that of the song before it. */
const STALE_S = 3;
/** Statuses come twice a second: a position is never carried on for longer than this. */
const MOST_AHEAD_S = 1;
const PROBE_AFTER_MS = 1500;

const withOffset = (track: DeckTrack): Required<DeckTrack> => ({ offset: 0, ...track });

/** One of the decks: a player with the song that plays and at most one behind it, loaded ahead. */
export class AudioEngine {
  private player: MusicPlayer | null = null;
  private tracks: Required<DeckTrack>[] = [];
  private index = 0;
  private lastPosition = 0;
  private lastDuration = 0;
  /** When the last position was told, and whether it moves. */
  private toldAt = 0;
  private sounds = false;

  /** Each load and unload takes a number: what an older one still waits for has no effect any more. */
  private token = 0;
  /** The new song hasn't been seen loaded yet: a status may still tell of the old one. */
  private loading = false;
  /** Seconds of the stream at which the player is expected after a load. */
  private startTime = 0;
  /** The player isn't there yet. `sought`: it has been sent there. */
  private landing: { plays: boolean; sought: boolean } | null = null;

  private rate = 1;
  private volume = 1;
  private onLockScreen = false;
  private readonly listeners = new Set<(event: DeckEvent) => void>();
  private readonly log = new DeckLog();
  private readonly watcher = new StartWatcher(
    () => this.player?.status() ?? { playing: false, buffering: false, loaded: false, finished: false },
    () => this.playNow('kick'),
  );

  subscribe(listener: (event: DeckEvent) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }
  private tell(event: DeckEvent): void {
    for (const listener of this.listeners) listener(event);
  }

  private getPlayer(): MusicPlayer {
    if (this.player) return this.player;
    const player = createMusicPlayer();
    if (!player) throw new Error('This build of the app plays no music.');
    this.player = player;
    player.addListener('status', (status) => this.onStatus(status));
    player.addListener('track', ({ to }) => this.moveTo(to));
    player.addListener('failed', ({ uri, message }) => {
      if (uri === this.tracks[this.index]?.uri) this.tell({ type: 'failed', message });
    });
    if (this.volume !== 1) player.setVolume(this.volume);
    return player;
  }

  // What it holds

  get loaded(): boolean {
    return this.tracks.length > 0;
  }
  /** Its song can be heard at once. */
  get ready(): boolean {
    return this.loaded && !this.loading;
  }
  get position(): number {
    return this.lastPosition;
  }
  get duration(): number {
    return this.lastDuration;
  }
  get currentKey(): string | null {
    return this.tracks[this.index]?.key ?? null;
  }
  get nextKey(): string | null {
    return this.tracks[this.index + 1]?.key ?? null;
  }
  private get offset(): number {
    return this.tracks[this.index]?.offset ?? 0;
  }
  /** What the player tells of its place counts. */
  private get settled(): boolean {
    return this.loaded && !this.loading && !this.landing;
  }

  /** The last position, carried on by the time since then. */
  get livePosition(): number {
    if (!this.sounds || !this.settled) return this.lastPosition;
    const since = ((performance.now() - this.toldAt) / 1000) * this.rate;
    return this.lastPosition + Math.min(MOST_AHEAD_S, Math.max(0, since));
  }
  /** As the player has it right now: for two songs that must keep time. */
  get precisePosition(): number {
    const time = this.settled ? this.player?.status().time : undefined;
    return time !== undefined && time >= 0 ? time + this.offset : this.livePosition;
  }
  private standAt(position: number): void {
    this.lastPosition = position;
    this.toldAt = performance.now();
  }

  // Loading

  load(track: DeckTrack, next: DeckTrack | null, start: number, autoplay: boolean): void {
    const player = this.getPlayer();
    const { key, uri, offset = 0 } = track;
    this.token++;
    this.watcher.end();
    this.log.move('pause');
    // What the player says while it is emptied is of no song.
    this.tracks = [];
    player.pause();
    player.clear();
    this.tracks = [track, ...(next ? [next] : [])].map(withOffset);
    this.index = 0;
    this.standAt(start);
    this.lastDuration = 0;
    this.sounds = false;
    this.loading = true;
    this.startTime = Math.max(0, start - offset);
    const jumps = this.startTime > START_TOLERANCE_S;
    this.landing = jumps ? { plays: autoplay, sought: false } : null;
    player.add(uri, jumps ? this.startTime : 0);
    if (next) player.add(next.uri);
    if (this.rate !== 1) player.setRate(this.rate);
    this.log.note('load', {
      token: this.token,
      autoplay,
      start: tenth(start),
      offset: tenth(offset),
      next: next !== null,
      uri: uriKind(uri),
      key: shortId(key),
      phase: this.log.phase,
    });
    if (!jumps && autoplay) this.playNow('load');
  }

  setNext(track: DeckTrack | null): void {
    const { player, tracks, index } = this;
    if (!player || !tracks.length) return;
    const last = tracks.length - 1;
    if (track ? this.nextKey === track.key && last === index + 1 : last === index) return;
    this.log.note('set-next', {
      cur: index,
      removes: last - index,
      adds: track !== null,
      uri: uriKind(track?.uri),
      keys: tracks.length,
    });
    for (let place = last; place > index; place--) player.removeAt(place);
    this.tracks = [...tracks.slice(0, index + 1), ...(track ? [withOffset(track)] : [])];
    if (track) player.add(track.uri);
  }

  unload(): void {
    this.token++;
    this.watcher.end();
    this.log.note('unload', { token: this.token });
    this.log.move('pause');
    this.loading = false;
    this.landing = null;
    this.sounds = false;
    this.tracks = [];
    this.index = 0;
    this.player?.pause();
    this.player?.clear();
    if (this.onLockScreen) lockScreen.hide();
    this.onLockScreen = false;
  }

  // Transport

  play(): void {
    if (!this.player) this.log.note('play-no-player');
    else if (this.landing) {
      this.log.note('play-pending', { token: this.token });
      this.landing.plays = true;
    } else this.playNow('user');
  }

  private playNow(why: 'load' | 'start-seek' | 'user' | 'kick'): void {
    const { player, token } = this;
    if (!player) return;
    this.log.move('play');
    const watch = this.watcher.begin(token);
    this.log.note('play-now', { why, token, watch, loading: this.loading, keys: this.tracks.length });
    player.play();
    if (this.rate !== 1) player.setRate(this.rate);
    // Only for the log: what the player says of itself some time later.
    setTimeout(() => {
      const { time, ...status } = player.status();
      const { phase } = this.log;
      const facts = { current: token === this.token, phase, watched: this.watcher.watches };
      this.log.note('probe', { why, token, ...status, time: tenth(time), ...facts });
    }, PROBE_AFTER_MS);
  }

  pause(): void {
    this.watcher.end();
    this.log.note('pause', { token: this.token, pendingPlay: this.landing?.plays ?? false });
    this.log.move('pause');
    this.standAt(this.livePosition);
    this.sounds = false;
    if (this.landing) this.landing.plays = false;
    this.player?.pause();
  }

  /** Counts at once: another press may follow before the player tells of it. */
  next(): void {
    const to = this.index + 1;
    this.log.note('next', { index: this.index, keys: this.tracks.length });
    this.player?.next();
    this.moveTo(to);
  }

  seekTo(seconds: number): void {
    const { player, landing } = this;
    if (!player) return;
    const target = Math.max(0, seconds);
    const time = Math.max(0, target - this.offset);
    this.log.note('seek', { to: tenth(target), pending: landing !== null });
    this.standAt(target);
    if (!landing) {
      void player.seekTo(time).catch(() => {});
      return;
    }
    this.startTime = time;
    // The player is on its way to the old place.
    if (landing.sought) this.land(landing);
  }

  setRate(rate: number): void {
    this.standAt(this.livePosition);
    this.rate = rate;
    this.player?.setRate(rate);
  }

  setVolume(volume: number): void {
    this.volume = Math.min(1, Math.max(0, volume));
    this.player?.setVolume(this.volume);
  }

  // The lock screen

  setLockScreen(info: LockScreenInfo, buttons: LockScreenButtons): void {
    if (!this.player) return;
    this.onLockScreen = true;
    lockScreen.show(this.player, { ...info, offset: this.offset }, buttons);
  }
  /** Another deck shows it from now on. */
  dropLockScreen(): void {
    this.onLockScreen = false;
  }
  release(): void {
    this.dropLockScreen();
    this.unload();
  }

  // What the player tells

  private onStatus(status: MusicStatus): void {
    const { index, time, playing, buffering, loaded, finished } = status;
    const isFar = time > STALE_S && Math.abs(time - this.startTime) > STALE_S;
    const isOld = index < this.index || (this.loading && (finished || index !== 0 || isFar));
    if (!this.tracks.length || isOld) {
      this.log.drop(isOld ? 'stale' : 'no-track', status);
      return;
    }
    const { landing } = this;
    this.log.status(status, { loading: this.loading, pendingStart: !!landing, keys: this.tracks.length });
    if (landing && !landing.sought && loaded) this.land(landing, time);
    if (loaded && !this.landing) this.loading = false;
    this.moveTo(index);
    const duration =
      status.duration > 0 && Number.isFinite(status.duration) ? status.duration + this.offset : 0;
    if (duration > 0) this.lastDuration = duration;
    if (this.settled) {
      if (time >= 0) this.standAt(time + this.offset);
      this.sounds = playing && !buffering;
      this.log.move(status);
      this.watcher.see(status, this.token);
    }
    const isComing = this.landing?.plays ?? false;
    this.tell({
      type: 'status',
      position: this.lastPosition,
      duration,
      // Also in the moment in which it lands: until then the player wasn't told to play.
      playing: playing || !!landing?.plays,
      buffering: buffering || isComing,
      loaded,
    });
    if (!finished || index !== this.tracks.length - 1) return;
    this.log.note('ended', { index });
    this.tell({ type: 'ended' });
  }

  /** Until the player stands there, its own time would pass for the place that was listened to. */
  private land(landing: NonNullable<typeof this.landing>, time?: number): void {
    const { player, token, startTime } = this;
    landing.sought = true;
    const arrive = () => {
      this.log.note('start-seek-done', { token, stale: token !== this.token, play: landing.plays });
      if (this.landing !== landing || this.startTime !== startTime) return;
      this.landing = null;
      this.loading = false;
      if (landing.plays) this.playNow('start-seek');
    };
    // Most players have begun there, as they were told.
    if (time !== undefined && Math.abs(time - startTime) <= START_TOLERANCE_S) {
      arrive();
      return;
    }
    this.log.note('start-seek', { token, to: tenth(startTime) });
    player?.seekTo(startTime).then(arrive, arrive);
  }

  private moveTo(index: number): void {
    const track = this.tracks[index];
    if (!track || index <= this.index) return;
    const previousKey = this.currentKey;
    this.log.note('track', { from: this.index, to: index, key: shortId(track.key) });
    this.index = index;
    this.standAt(track.offset);
    this.lastDuration = 0;
    this.tell({ type: 'track', key: track.key, previousKey, at: Date.now() });
  }
}
