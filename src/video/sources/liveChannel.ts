import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { LivePlayRequest, StreamChoice } from '@/iptv/playRequests';
import { NO_PLAN } from '@/playback/streamPlan';
import { getEngine } from '../engine';
import { type Facts, type Still, type Stream, type Trouble, Unplayable, type VideoSource } from '../source';
import { StreamTracks } from '../streamTracks';
import { titleKey } from '../trackPreferences';
import { NOTHING_TO_TRY, speakable, webAddress } from './providerStreams';

const LIVE_STALL_MS = 15_000;
const LIVE_RESTART_LIMIT = 3;
const LIVE_RESTART_WINDOW_MS = 300_000;

/** When the channel last restarted was started anew, in ms since 1970. */
export type LiveRestarts = { key: string; times: number[] };

/** Null when the channel was started anew too often of late. */
export function nextLiveRestart(before: LiveRestarts | null, key: string, now: number): LiveRestarts | null {
  const known = before?.key === key ? before.times : [];
  const times = known.filter((time) => now - time < LIVE_RESTART_WINDOW_MS);
  return times.length < LIVE_RESTART_LIMIT ? { key, times: [...times, now] } : null;
}

let restarts: LiveRestarts | null = null;

/** A channel, with the list that the viewer zaps through. */
export class LiveChannel implements VideoSource {
  readonly picked: BaseItemDto;
  readonly early: Facts;
  readonly trackKey: string;
  readonly tracks: StreamTracks;
  readonly endless = true;
  readonly patienceMs = LIVE_STALL_MS;
  private readonly channel: LivePlayRequest['channels'][number];
  private choice: StreamChoice = NOTHING_TO_TRY;
  private tried = 0;

  constructor(private readonly live: LivePlayRequest) {
    const { channels, index } = live;
    const at = Math.min(Math.max(0, index), channels.length - 1);
    const channel = channels[at];
    if (!channel) throw new Error('There is no channel to play.');
    this.live = { ...live, index: at };
    this.channel = channel;
    // Its provider's own ids, also where the list joins several providers.
    const { providerId, channelId } = live.source.titleOf?.(channel.id) ?? {
      providerId: live.source.providerId,
      channelId: channel.id,
    };
    this.picked = { Id: `iptv:${providerId}:${channelId}`, Name: channel.name, Type: 'TvChannel' };
    this.early = { item: this.picked, live: this.live };
    this.trackKey = titleKey(providerId, { kind: 'live', id: channelId });
    this.tracks = new StreamTracks(getEngine(), this.trackKey);
  }

  async open(_wish: unknown, still: Still): Promise<Stream> {
    const { source } = this.live;
    const { id } = this.channel;
    this.choice = still(await source.resolve(id).catch(() => NOTHING_TO_TRY));
    this.tried = 0;
    source.onStart?.(id);
    const stream = this.nextStream();
    if (!stream) throw this.failure();
    return stream;
  }

  private nextStream(): Stream | null {
    const candidate = this.choice.candidates[this.tried++];
    if (!candidate) return null;
    const { group, logo, id } = this.channel;
    return {
      facts: { ...this.early, plan: { ...NO_PLAN, playMethod: 'DirectStream', ...candidate } },
      startSeconds: 0,
      subtitle: this.live.source.nowLine?.(id) || group || 'Live TV',
      artworkUri: webAddress(logo),
      userAgent: this.choice.userAgent,
    };
  }

  recover({ kind, message, began }: Trouble): Stream | 'again' | Unplayable {
    const key = `${this.live.source.providerId}:${this.channel.id}`;
    const restart = began && nextLiveRestart(restarts, key, Date.now());
    if (restart) {
      restarts = restart;
      return 'again';
    }
    if (kind === 'ended') return new Unplayable('The channel stopped sending.');
    return this.nextStream() ?? this.failure(message);
  }

  private failure(message?: string): Unplayable {
    const { unsupported } = this.choice;
    const text = unsupported ?? speakable(message) ?? 'The channel could not be played.';
    if (unsupported) return new Unplayable(text, undefined, true);
    return new Unplayable(text, this.live.source.explainFailure?.(this.channel.id));
  }

  next = () => this.step(1);
  previous = () => this.step(-1);

  private step(by: number): LiveChannel | null {
    const { channels, index } = this.live;
    const { length } = channels;
    return length > 1 ? new LiveChannel({ ...this.live, index: (index + by + length) % length }) : null;
  }

  async subtitleText(): Promise<string> {
    return '';
  }
}
