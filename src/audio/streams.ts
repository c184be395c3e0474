import type { BaseItemDto, PlaybackInfoDto, PlayMethod } from '@jellyfin/sdk/lib/generated-client/models';
import { sameServerId } from '@/accounts/addresses';
import { isAstray, isOwn, isProven } from '@/accounts/gatekeeper';
import { useSessionStore } from '@/accounts/session';
import { accountRights } from '@/api/rights';
import { secondsToTicks } from '@/api/ticks';
import { localFileFor } from '@/downloads/lookups';
import { onCellular, playContext } from '@/playback/context';
import { buildDeviceProfile, mediaCapabilities } from '@/playback/deviceProfile';
import { newPlaySessionId, predictPlayMethod, universalAudioUrl } from '@/playback/songStream';
import { playbackInfoBody } from '@/playback/streamPlan';
import { bitrateFor, usePlaybackSettings } from '@/settings/playback';
import type { GroupSource } from './controls';
import type { DeckTrack } from './deck';
import type { QueueEntry } from './queue';

/** From where an entry plays: the server, a file of this device, or one that the group shares. */
export type SongStream = {
  source: 'stream' | 'download' | 'shared';
  url: string;
  playMethod: PlayMethod;
  playSessionId: string;
};

/** Below this a converted stream begins with the song. */
const SHORTEST_OFFSET_S = 0.5;

/** Items of an older server name none. */
export const isOfSessionServer = ({ ServerId }: BaseItemDto): boolean => {
  const { session } = useSessionStore.getState();
  return !!session && (!ServerId || sameServerId(ServerId, session.serverId));
};

/** The addresses of songs, by the key of their queue entry. */
export class SongStreams {
  private readonly made = new Map<string, SongStream>();
  /** The cap of the network in use, in bits per second. */
  bitrate = 0;
  isCellular = false;
  private mayConvert = true;

  constructor(private readonly shared: () => GroupSource | null) {}

  of(key: string): SongStream | undefined {
    return this.made.get(key);
  }
  private streamed(key: string | null): string | null {
    const stream = key === null ? undefined : this.made.get(key);
    return stream?.source === 'stream' ? stream.url : null;
  }
  isConverted(key: string): boolean {
    const stream = this.made.get(key);
    return stream?.source === 'stream' && stream.playMethod === 'Transcode';
  }
  /** Another server may answer by now where it comes from. */
  isAstray(key: string | null): boolean {
    const url = this.streamed(key);
    const { session } = useSessionStore.getState();
    return !!url && !!session && isAstray(url, session.key);
  }
  /** Whether a song can be loaded ahead: its server has said who it is, or isn't needed. */
  isReady(key: string): boolean {
    const url = this.streamed(key);
    const { session } = useSessionStore.getState();
    return !url || !session || isOwn(url, session.key);
  }
  /** Waits until its server has said who it is. */
  async proven(): Promise<boolean> {
    const { session } = useSessionStore.getState();
    return !!session && isProven(session.serverUrl, session.key);
  }
  forget(key: string): void {
    this.made.delete(key);
  }
  forgetAll(): void {
    this.made.clear();
  }

  /** Tells whether another cap holds now. */
  async learnNetwork(): Promise<boolean> {
    const before = this.bitrate;
    this.isCellular = await onCellular();
    this.bitrate = bitrateFor(usePlaybackSettings.getState(), this.isCellular);
    return this.bitrate !== before;
  }

  /** Learns what addresses depend on: the network, and what the account may do. */
  async prepare(item: BaseItemDto): Promise<void> {
    await this.learnNetwork();
    const { session } = useSessionStore.getState();
    if (!session || localFileFor(item.Id)) return;
    const { api, scope } = playContext();
    const learnt = accountRights(api, scope).then(({ convertAudio }) => {
      this.mayConvert = convertAudio;
    });
    // Before that no address gets the key, and without it no song comes.
    await this.proven();
    // Only a song that would be converted has to wait for the answer.
    if (this.methodOf(item) === 'Transcode') await learnt;
  }

  private profile() {
    return buildDeviceProfile(mediaCapabilities(), {
      maxBitrate: this.bitrate || bitrateFor(usePlaybackSettings.getState(), false),
    });
  }

  /** How the server is asked to get a song ready. */
  get request(): PlaybackInfoDto {
    const profile = this.profile();
    const maxBitrate = profile.MaxStreamingBitrate ?? this.bitrate;
    return playbackInfoBody({ userId: playContext().scope.userId, profile, maxBitrate });
  }

  private methodOf(item: BaseItemDto): PlayMethod {
    const profile = this.profile();
    const cap = profile.MaxStreamingBitrate ?? this.bitrate;
    // To an account that may not have it converted, the server sends the song as it is.
    return this.mayConvert ? predictPlayMethod(item, profile, cap) : 'DirectPlay';
  }

  /** The server's own record tells more of a song than a list did. */
  correct(key: string, item: BaseItemDto): void {
    const stream = this.made.get(key);
    if (stream?.source === 'stream') this.made.set(key, { ...stream, playMethod: this.methodOf(item) });
  }

  /** Null for a song that this device has no way to. `start` in seconds. */
  trackFor({ key, item }: QueueEntry, start = 0, playSessionId = newPlaySessionId()): DeckTrack | null {
    const keep = (
      source: SongStream['source'],
      url: string,
      playMethod: PlayMethod = 'DirectPlay',
      offset = 0,
    ): DeckTrack => {
      this.made.set(key, { source, url, playMethod, playSessionId });
      return { key, uri: url, offset };
    };
    const address = this.shared()?.addressOf(item);
    if (address) return keep('shared', address);
    const file = localFileFor(item.Id);
    if (file) return keep('download', file);
    if (!isOfSessionServer(item)) return null;

    const { scope, server } = playContext();
    const playMethod = this.methodOf(item);
    const offset = playMethod === 'Transcode' && start > SHORTEST_OFFSET_S ? start : 0;
    const url = universalAudioUrl(server, item.Id, this.profile(), {
      userId: scope.userId,
      maxBitrate: this.bitrate,
      playSessionId,
      startTicks: secondsToTicks(offset),
    });
    return keep('stream', url, playMethod, offset);
  }
}
