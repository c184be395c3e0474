import { playerState, setPlayerState } from '@/playback/store';
import { elementGain, followAppVolume, volumeProduct } from '@/playback/volume';
import type { Standing } from './standing';

/** How loud the music is. Several have a say in it. */
export class MusicVolume {
  private readonly shares = { listener: 1, sleep: 1, fade: 1 };
  /** Another device is heard for all. */
  isGroupMuted = false;

  constructor(private readonly at: Standing) {
    followAppVolume((level) => this.set('listener', elementGain(level)));
  }

  set(whose: 'listener' | 'sleep' | 'fade', share: number): void {
    if (share === this.shares[whose]) return;
    this.shares[whose] = share;
    this.apply();
  }

  setMuted(muted: boolean): void {
    if (muted === playerState().muted) return;
    setPlayerState({ muted });
    this.apply();
    this.at.listening.tell('VolumeChange');
  }

  apply(): void {
    const isSilent = this.isGroupMuted || playerState().muted;
    this.at.engine.setVolume(isSilent ? 0 : volumeProduct(...Object.values(this.shares)));
  }
}
