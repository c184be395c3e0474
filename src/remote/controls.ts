import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { secondsToTicks, ticksToSeconds } from '@/api/ticks';

// What another player lets itself be told, and how far it is.

/** Of a player that doesn't tell its volume. */
const ASSUMED_VOLUME = 50;

export type RemoteCommandSet = Record<
  'playPause' | 'seek' | 'skip' | 'stop' | 'audio' | 'subtitles' | 'volume' | 'mute',
  boolean
>;

export function remoteCommands(session: SessionInfoDto): RemoteCommandSet {
  const { NowPlayingItem: item, NowPlayingQueue: queue, PlayState, SupportedCommands = [] } = session;
  const allowed = session.SupportsRemoteControl === true && session.SupportsMediaControl !== false;
  const playPause = allowed && !!item;
  const knows = (...names: string[]) => allowed && !!SupportedCommands?.some((name) => names.includes(name));
  return {
    playPause,
    seek: playPause && PlayState?.CanSeek === true && (item.RunTimeTicks ?? 0) > 0,
    skip: playPause && (queue?.length ?? 0) > 1,
    stop: playPause,
    audio: playPause && knows('SetAudioStreamIndex'),
    subtitles: playPause && knows('SetSubtitleStreamIndex'),
    volume: knows('SetVolume'),
    mute: knows('ToggleMute', 'Mute', 'Unmute'),
  };
}

export const isPlaying = ({ NowPlayingItem, PlayState }: SessionInfoDto): boolean =>
  !!NowPlayingItem && PlayState?.IsPaused !== true;

export type SessionProgress = { positionTicks: number; runtimeTicks: number; fraction: number | null };

/** Where it is by now. The server told where it was at `fetchedAt`; both times in milliseconds. */
export function progressAt(session: SessionInfoDto, fetchedAt: number, now: number): SessionProgress {
  const runtimeTicks = Math.max(0, session.NowPlayingItem?.RunTimeTicks ?? 0);
  const passed = isPlaying(session) ? secondsToTicks((now - fetchedAt) / 1000) : 0;
  const position = Math.max(0, session.PlayState?.PositionTicks ?? 0) + passed;
  const positionTicks = Math.round(runtimeTicks ? Math.min(position, runtimeTicks) : position);
  return { positionTicks, runtimeTicks, fraction: runtimeTicks ? positionTicks / runtimeTicks : null };
}

export function seekTarget(positionTicks: number, deltaSeconds: number, runtimeTicks: number): number {
  const wanted = secondsToTicks(ticksToSeconds(positionTicks) + deltaSeconds);
  return runtimeTicks > 0 ? Math.min(wanted, runtimeTicks) : wanted;
}

export const seekToFraction = (fraction: number, runtimeTicks: number): number =>
  Math.round(Math.min(1, Math.max(0, fraction)) * Math.max(0, runtimeTicks));

export function volumeStep(level: number | null | undefined, delta: number): number {
  const from = Number.isFinite(level) ? Number(level) : ASSUMED_VOLUME;
  return Math.min(100, Math.max(0, Math.round(from + delta)));
}
