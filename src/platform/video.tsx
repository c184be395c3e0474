import { requireOptionalNativeModule } from 'expo';
import {
  createVideoPlayer as createNativePlayer,
  type VideoPlayer as ExpoPlayer,
  VideoView as ExpoView,
  type VideoViewProps as ExpoViewProps,
  isPictureInPictureSupported as isNativePictureInPictureSupported,
  type VideoMetadata,
  type VideoSourceObject,
} from 'expo-video';
import type { Ref } from 'react';

export type {
  AudioTrack,
  BufferOptions,
  SubtitleTrack,
  VideoPlayerStatus,
  VideoSource,
  VideoSourceObject,
  VideoTrack,
} from 'expo-video';

/** The part of expo-video's player that every build has. */
export type VideoPlayer = Pick<
  ExpoPlayer,
  | 'playing'
  | 'status'
  | 'currentTime'
  | 'duration'
  | 'isLive'
  | 'bufferedPosition'
  | 'volume'
  | 'muted'
  | 'loop'
  | 'playbackRate'
  | 'preservesPitch'
  | 'timeUpdateEventInterval'
  | 'bufferOptions'
  | 'audioTrack'
  | 'subtitleTrack'
  | 'availableAudioTracks'
  | 'availableSubtitleTracks'
  | 'videoTrack'
  | 'staysActiveInBackground'
  | 'showNowPlayingNotification'
  | 'audioMixingMode'
  | 'keepScreenOnWhilePlaying'
  | 'play'
  | 'pause'
  | 'replace'
  | 'addListener'
  | 'release'
>;

export type VideoViewHandle = { startPictureInPicture(): Promise<void> };
export type VideoViewProps = Pick<
  ExpoViewProps,
  | 'contentFit'
  | 'surfaceType'
  | 'useExoShutter'
  | 'allowsPictureInPicture'
  | 'startsPictureInPictureAutomatically'
  | 'onPictureInPictureStart'
  | 'onPictureInPictureStop'
  | 'onFirstFrameRender'
  | 'style'
  | 'pointerEvents'
> & { ref?: Ref<VideoViewHandle>; player: VideoPlayer };

/** A player without a source; `release` it when done. */
export const createVideoPlayer = (): VideoPlayer => createNativePlayer(null);

type Stream = { uri: string; isHls: boolean; headers: Record<string, string> } & VideoMetadata;
type QuorvaneVideo = {
  open(player: VideoPlayer, stream: Stream): void;
  decodeSound?(player: VideoPlayer): void;
  receiverCodecs?(): string[];
};
const streams = requireOptionalNativeModule<QuorvaneVideo>('QuorvaneVideo');

/**
 * Headers stay with the source's own server, wherever that leads to; all may know the User-Agent. With others than that the
 * player tells no "sourceLoad".
 */
export function replaceSource(player: VideoPlayer, source: VideoSourceObject): void {
  const { uri = '', headers = {}, contentType, metadata } = source;
  const hasOwn = Object.keys(headers).some((name) => name.toLowerCase() !== 'user-agent');
  if (!streams || !hasOwn || !/^https?:/i.test(uri)) player.replace(source);
  else streams.open(player, { ...metadata, uri, headers, isHls: contentType === 'hls' });
}

/**
 * Does sound that a receiver understands go there as it is, or is it decoded here? To be told before the first source. False
 * where the player can't be told and decides by itself.
 */
export function setAudioPassthrough(player: VideoPlayer, on: boolean): boolean {
  if (!streams?.decodeSound) return false;
  // Left to itself it sends all that is taken.
  if (!on) streams.decodeSound(player);
  return true;
}

/** The sound that a receiver or TV behind this device takes undecoded, as of now. */
export const receiverCodecs = (): string[] => streams?.receiverCodecs?.() ?? [];

/** Can the player play any audio track of a file, or only the one that the file marks as its own? */
export const switchesFileTracks: boolean = true;

export const isPictureInPictureSupported = (): boolean => isNativePictureInPictureSupported();

/** The player's picture, without controls. */
export function VideoView({ player, ref, ...rest }: VideoViewProps) {
  return (
    <ExpoView {...rest} ref={ref as Ref<ExpoView>} player={player as ExpoPlayer} nativeControls={false} />
  );
}
