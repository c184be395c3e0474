import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { NO_PLAN } from '@/playback/streamPlan';
import { getEngine } from '../engine';
import { type Stream, Unplayable, type VideoSource, type Wish } from '../source';
import { StreamTracks } from '../streamTracks';
import { subtitleLine } from '../titleInfo';

/** Others want the same file at the same time. */
const READ_AHEAD_S = 15;

/** `address`: where that device has it now; null when it is gone. */
export type SharedFile = { item: BaseItemDto; address(): string | null; startSeconds: number };

const GONE = 'The stream from the host broke off.';

/** A film that another device in the room has on it. */
export class PeerFile implements VideoSource {
  readonly picked: BaseItemDto;
  readonly tracks: StreamTracks;
  readonly fixed = true;

  constructor(private readonly file: SharedFile) {
    this.picked = file.item;
    this.tracks = new StreamTracks(getEngine(), file.item.Id ?? '');
  }

  async open({ startSeconds = this.file.startSeconds }: Wish): Promise<Stream> {
    const { item } = this.file;
    const url = this.file.address();
    if (!url) throw new Unplayable(GONE);
    return {
      facts: { item, plan: { ...NO_PLAN, url, fromPeer: true } },
      startSeconds,
      subtitle: subtitleLine(item),
      readAhead: READ_AHEAD_S,
    };
  }

  recover(): Unplayable {
    return new Unplayable(GONE);
  }

  next(): null {
    return null;
  }

  async subtitleText(): Promise<string> {
    return '';
  }
}
