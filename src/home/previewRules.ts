import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { streamUrl } from '@/accounts/gatekeeper';
import type { ImageServer } from '@/accounts/session';
import { ticksToSeconds } from '@/api/ticks';
import { withoutEndSlashes } from '@/basics/slashes';
import type { DeviceCapabilities } from '@/playback/deviceProfile';

const KINDS: readonly unknown[] = ['Movie', 'Episode', 'Video', 'MusicVideo'];
const SHORTEST_S = 300;

/** In seconds, past the opening titles; null for what gets no preview. */
export function previewStart({ Type, RunTimeTicks }: BaseItemDto): number | null {
  const length = ticksToSeconds(RunTimeTicks);
  if (!KINDS.includes(Type) || length < SHORTEST_S) return null;
  return Math.round(Math.min(900, Math.max(60, length * 0.12)));
}

const CODECS: Partial<Record<string, string>> = {
  h264: 'h264',
  avc: 'h264',
  hevc: 'hevc',
  h265: 'hevc',
  av1: 'av1',
  vp9: 'vp9',
};

type Decoders = Pick<DeviceCapabilities, 'videoCodecs' | 'maxSize'> & { hevcTenBit?: boolean };

/** Can the device play the file as it lies on the server? */
export function previewPlayable({ MediaStreams }: BaseItemDto, device: Decoders): boolean {
  const video = MediaStreams?.find(({ Type }) => Type === 'Video');
  const codec = CODECS[video?.Codec?.toLowerCase() ?? ''];
  if (!video || !codec || !device.videoCodecs.includes(codec)) return false;
  const most = device.maxSize?.[codec];
  if (most && ((video.Width ?? 0) > most.width || (video.Height ?? 0) > most.height)) return false;
  return codec !== 'hevc' || device.hevcTenBit !== false || (video.BitDepth ?? 8) <= 8;
}

export function previewUrl({ baseUrl, key }: Omit<ImageServer, 'serverId'>, itemId: string): string {
  const id = encodeURIComponent(itemId);
  return streamUrl(`${withoutEndSlashes(baseUrl)}/Videos/${id}/stream?static=true&MediaSourceId=${id}`, key);
}
