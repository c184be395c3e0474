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
import { DeckPlace } from './deckPlace';
import { Landing } from './landing';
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

const PROBE_AFTER_MS = 1500;

const withOffset = (track: DeckTrack): Required<DeckTrack> => ({ offset: 0, ...track });

/** One of the decks: a player with the song that plays and at most one behind it, loaded ahead. */
export class Deck {
  private player: MusicPlayer | null = null;
  private tracks: Required<DeckTrack>[] = [];
  private index = 0;
  private readonly place = new DeckPlace();

  /** Each load and unload takes a number: what an older one still waits for has no effect any more. */
  private token = 0;
  private volume = 1;
  private onLockScreen = false;
  private readonly listeners = new Set<(event: DeckEvent) => void>();
  private readonly log = new DeckLog();
  private readonly landing = new Landing(
    this.log,
    async (time) => this.player?.seekTo(time),
    () => this.playNow('start-seek'),
  );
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
    player.addListener('track', ({ to }) => {
      // While a song loads, it may still tell of the songs before.
      if (this.landing.isLoaded) this.moveTo(to);
    });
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
    return this.loaded && this.landing.isLoaded;
  }
  get position(): number {
    return this.place.position;
  }
  get duration(): number {
    return this.place.duration;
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
    return this.ready && !this.landing.isUnderWay;
  }

  /** The last position, carried on by the time since then. */
  get livePosition(): number {
    return this.settled ? this.place.live : this.place.position;
  }
  /** As the player has it right now: for two songs that must keep time. */
  get precisePosition(): number {
    const time = this.settled ? this.player?.status().time : undefined;
    return time !== undefined && time >= 0 ? time + this.offset : this.livePosition;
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
    this.place.begin(start);
    this.place.move(false);
    const startTime = Math.max(0, start - offset);
    const jumps = this.landing.begin(this.token, startTime, autoplay);
    player.add(uri, jumps ? startTime : 0);
    if (next) player.add(next.uri);
    if (this.place.rate !== 1) player.setRate(this.place.rate);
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
    this.landing.cancel();
    this.place.move(false);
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
    else if (this.landing.isUnderWay) {
      this.log.note('play-pending', { token: this.token });
      this.landing.plays = true;
    } else this.playNow('user');
    this.tellPress(true);
  }

  private playNow(why: 'load' | 'start-seek' | 'user' | 'kick'): void {
    const { player, token } = this;
    if (!player) return;
    this.log.move('play');
    const watch = this.watcher.begin(token);
    this.log.note('play-now', {
      why,
      token,
      watch,
      loading: !this.landing.isLoaded,
      keys: this.tracks.length,
    });
    player.play();
    if (this.place.rate !== 1) player.setRate(this.place.rate);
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
    this.log.note('pause', { token: this.token, pendingPlay: this.landing.plays });
    this.log.move('pause');
    this.place.standAt(this.livePosition);
    this.place.move(false);
    this.landing.plays = false;
    this.player?.pause();
    this.tellPress(false);
  }

  /** A player that still loads may say nothing of a press, and isn't told to play before it stands at its place. */
  private tellPress(playing: boolean): void {
    if (!this.loaded || this.ready) return;
    const { position, duration } = this.place;
    this.tell({ type: 'status', position, duration, playing, buffering: playing, loaded: false });
  }

  /** Counts at once: another press may follow before the player tells of it. */
  next(): void {
    const to = this.index + 1;
    this.log.note('next', { index: this.index, keys: this.tracks.length });
    this.player?.next();
    // The song that is left may have been loading still.
    this.landing.cancel();
    this.moveTo(to);
  }

  seekTo(seconds: number): void {
    const { player, landing } = this;
    if (!player) return;
    const target = Math.max(0, seconds);
    const time = Math.max(0, target - this.offset);
    this.log.note('seek', { to: tenth(target), pending: landing.isUnderWay });
    this.place.standAt(target);
    // Also without a way to go: what is still told of the old place no longer counts.
    landing.turnTo(time);
    if (!landing.isUnderWay) void player.seekTo(time).catch(() => {});
  }

  setRate(rate: number): void {
    this.place.standAt(this.livePosition);
    this.place.rate = rate;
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
    const { landing, place } = this;
    const isOld = index < this.index || landing.isOfOldSong(status);
    if (!this.tracks.length || isOld) {
      this.log.drop(isOld ? 'stale' : 'no-track', status);
      return;
    }
    this.log.status(status, {
      loading: !landing.isLoaded,
      pendingStart: landing.isUnderWay,
      keys: this.tracks.length,
    });
    const willPlay = landing.plays;
    landing.see(status);
    this.moveTo(index);
    const duration =
      status.duration > 0 && Number.isFinite(status.duration) ? status.duration + this.offset : 0;
    if (duration > 0) place.duration = duration;
    if (this.settled) {
      if (time >= 0) place.standAt(time + this.offset);
      place.move(playing && !buffering);
      this.log.move(status);
      this.watcher.see(status, this.token);
    }
    this.tell({
      type: 'status',
      position: place.position,
      duration,
      // Also in the moment in which it lands: until then the player wasn't told to play.
      playing: playing || willPlay,
      buffering: buffering || landing.plays,
      loaded,
    });
    if (!finished || index !== this.tracks.length - 1) return;
    this.log.note('ended', { index });
    this.tell({ type: 'ended' });
  }

  private moveTo(index: number): void {
    const track = this.tracks[index];
    if (!track || index <= this.index) return;
    const previousKey = this.currentKey;
    this.log.note('track', { from: this.index, to: index, key: shortId(track.key) });
    this.index = index;
    this.place.begin(track.offset);
    this.tell({ type: 'track', key: track.key, previousKey, at: Date.now() });
  }
}
