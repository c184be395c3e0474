import type { ButtonPress, LockScreen, MusicPlayer, MusicPlayerEvents, MusicStatus } from '@/platform/music';

// Players that do what they are told, and play on when the test lets time pass.

type Listeners = { [Name in keyof MusicPlayerEvents]?: MusicPlayerEvents[Name] };

export class MadeUpPlayer implements MusicPlayer {
  uris: string[] = [];
  index = 0;
  time = 0;
  duration = 200;
  loaded = false;
  wantsPlay = false;
  finished = false;
  rate = 1;
  volume = 1;
  /** Doesn't do what it's told: for the watch over a silent start. */
  deaf = false;
  plays = 0;
  private on: Listeners = {};

  add(uri: string, startAt = 0) {
    this.uris.push(uri);
    if (this.uris.length === 1) this.time = startAt;
  }
  removeAt(index: number) {
    this.uris.splice(index, 1);
  }
  clear() {
    Object.assign(this, { uris: [], index: 0, time: 0, loaded: false, finished: false });
  }
  play() {
    this.plays++;
    if (!this.deaf) this.wantsPlay = true;
    if (this.loaded) this.tellStatus();
  }
  pause() {
    this.wantsPlay = false;
    if (this.loaded) this.tellStatus();
  }
  next() {
    this.moveOn();
  }
  async seekTo(seconds: number) {
    this.time = seconds;
    if (this.loaded) this.tellStatus();
  }
  setRate(rate: number) {
    this.rate = rate;
  }
  setVolume(volume: number) {
    this.volume = volume;
  }
  status(): MusicStatus {
    const { index, time, duration, loaded, finished, wantsPlay } = this;
    return {
      index,
      time,
      duration,
      playing: wantsPlay && !finished,
      buffering: wantsPlay && !loaded,
      loaded,
      finished,
    };
  }
  addListener<Name extends keyof MusicPlayerEvents>(name: Name, listener: MusicPlayerEvents[Name]) {
    this.on[name] = listener as Listeners[Name];
  }

  get song(): string | undefined {
    return this.uris[this.index];
  }
  tellStatus() {
    this.on.status?.(this.status());
  }
  /** The song is loaded, and sounds if it is to. */
  load() {
    this.loaded = true;
    this.tellStatus();
  }
  /** Plays to this place of the stream. */
  reach(seconds: number) {
    this.time = seconds;
    this.tellStatus();
  }
  /** Plays to the end of the song, and into the next one. */
  finish() {
    this.reach(this.duration);
    if (this.index + 1 < this.uris.length) {
      this.moveOn();
      return;
    }
    this.finished = true;
    this.tellStatus();
  }
  private moveOn() {
    if (this.index + 1 >= this.uris.length) return;
    this.index++;
    this.time = 0;
    this.on.track?.({ from: this.index - 1, to: this.index });
    this.tellStatus();
  }
  fail() {
    this.wantsPlay = false;
    this.on.failed?.({ uri: this.song ?? '', message: 'Source error' });
  }
}

/** What stands in for `@/platform/music`. */
export const madeUpMusic = () => {
  const players: MadeUpPlayer[] = [];
  let press: (button: ButtonPress) => void = () => {};
  const shown: { title: string; buttons: string }[] = [];
  const lockScreen: LockScreen = {
    show: (_player, { title }, buttons) => void shown.push({ title, buttons }),
    hide: () => shown.splice(0),
    onButton: (listener) => {
      press = listener;
    },
  };
  return {
    players,
    shown,
    press: (button: ButtonPress) => press(button),
    lockScreen,
    createMusicPlayer() {
      const player = new MadeUpPlayer();
      players.push(player);
      return player;
    },
  };
};
