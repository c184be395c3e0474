import { currentAppState } from '@/platform/appState';
import { isPictureInPictureSupported, type VideoViewHandle } from '@/platform/video';
import { setAutoPictureInPicture } from '@/playback/nativeBridge';

/** So long after the app was left the window is open, if it opens at all. */
const OPENS_MS = 1000;

/** In which a film goes on over other apps. */
export class SmallWindow {
  isOpen = false;
  private isPlaying = false;
  private mountedView: VideoViewHandle | null = null;

  /** The one that shows the picture. */
  get view(): VideoViewHandle | null {
    return this.mountedView;
  }
  set view(view: VideoViewHandle | null) {
    this.mountedView = view;
    this.opensByItself();
  }

  /** It opens by itself as the app is left, but only for what plays. */
  set playing(playing: boolean) {
    this.isPlaying = playing;
    this.opensByItself();
  }

  private opensByItself(): void {
    setAutoPictureInPicture(this.mountedView !== null && this.isPlaying);
  }

  get isSupported(): boolean {
    try {
      return isPictureInPictureSupported();
    } catch {
      return false;
    }
  }

  open(): void {
    this.mountedView?.startPictureInPicture().catch(() => {});
  }

  /** Calls back unless the app that was just left goes on small. Some TVs say that they can, and open no window. */
  unlessOpen(act: () => void): void {
    const check = () => {
      if (!this.isOpen && currentAppState() !== 'active') act();
    };
    if (this.isSupported) setTimeout(check, OPENS_MS);
    else act();
  }
}
