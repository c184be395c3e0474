import { useEffect, useEffectEvent, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import { View } from 'react-native';
import type { VideoPlayer, VideoSourceObject, VideoViewProps } from './video';
import { WebVideoPlayer } from './web/videoPlayer';

/** A video that is taken out of the page stops: without a view it waits here and plays on. */
const waitingRoom = document.createElement('div');
waitingRoom.hidden = true;
document.body.append(waitingRoom);

export const createVideoPlayer = (): VideoPlayer => new WebVideoPlayer();

export const replaceSource = (player: VideoPlayer, source: VideoSourceObject): void => player.replace(source);

export const setAudioPassthrough = (): boolean => false;

export const receiverCodecs = (): string[] => [];

export const switchesFileTracks: boolean = false;

export const isPictureInPictureSupported = (): boolean => document.pictureInPictureEnabled === true;

export function VideoView({
  ref,
  player,
  contentFit = 'contain',
  onFirstFrameRender,
  onPictureInPictureStart,
  onPictureInPictureStop,
  style,
  pointerEvents,
}: VideoViewProps) {
  const frame = useRef<View>(null);
  const { element } = player as WebVideoPlayer;
  const firstFrame = useEffectEvent(() => onFirstFrameRender?.());
  const entered = useEffectEvent(() => onPictureInPictureStart?.());
  const left = useEffectEvent(() => onPictureInPictureStop?.());
  useImperativeHandle(ref, () => ({
    async startPictureInPicture() {
      await element.requestPictureInPicture();
    },
  }));
  useLayoutEffect(() => {
    const own = frame.current as unknown as HTMLElement;
    own.append(element);
    return () => {
      // Another view may show it by now.
      if (element.parentElement === own) waitingRoom.append(element);
    };
  }, [element]);
  useLayoutEffect(() => {
    element.style.setProperty('object-fit', contentFit);
  }, [element, contentFit]);
  useEffect(() => {
    // Only a real picture brings a frame: a codec that the browser lacks plays on without one.
    let waiting = 0;
    const wait = () => {
      element.cancelVideoFrameCallback(waiting);
      waiting = element.requestVideoFrameCallback(() => firstFrame());
    };
    const enter = () => entered();
    const leave = () => left();
    wait();
    element.addEventListener('emptied', wait);
    element.addEventListener('enterpictureinpicture', enter);
    element.addEventListener('leavepictureinpicture', leave);
    return () => {
      element.cancelVideoFrameCallback(waiting);
      element.removeEventListener('emptied', wait);
      element.removeEventListener('enterpictureinpicture', enter);
      element.removeEventListener('leavepictureinpicture', leave);
    };
  }, [element]);
  return <View ref={frame} style={style} pointerEvents={pointerEvents} />;
}
