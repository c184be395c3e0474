// A plain MPEG-TS stream, as television providers send it. Browsers take none: mpegts.js feeds it to the video element.
import type { default as Mpegts } from 'mpegts.js';

/** By its address: a browser can't ask what a stream is without beginning it. */
export const isTransportStream = (uri: string): boolean => /^https?:\/\/[^/]+\/[^?#]*\.ts([?#]|$)/i.test(uri);

type Request = { uri: string; headers?: Record<string, string> };

/** A page may not choose its User-Agent. */
const allowed = (headers: Record<string, string> = {}) =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'user-agent'));

export class TsSource {
  private readonly player: Mpegts.Player;

  constructor(
    mpegts: typeof Mpegts,
    element: HTMLVideoElement,
    { uri, headers }: Request,
    failed: (message: string) => void,
  ) {
    const stream = { type: 'mpegts', isLive: true, cors: true, url: uri };
    // Held back in a stash, a slow channel would begin seconds later.
    this.player = mpegts.createPlayer(stream, { enableStashBuffer: false, headers: allowed(headers) });
    this.player.on(mpegts.Events.ERROR, (_type: string, detail: string) => failed(detail));
    this.player.attachMediaElement(element);
    this.player.load();
  }

  close() {
    this.player.destroy();
  }
}
