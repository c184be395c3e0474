import { useSyncExternalStore } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import { VideoView, type VideoViewHandle } from '@/platform/video';
import { usePlayerStore } from '@/playback/store';
import { getEngine } from './engine';

/** The picture of whatever video plays, an empty view while none does. */
export function VideoSurface({
  fit,
  style,
}: {
  fit: 'contain' | 'cover' | 'fill';
  style?: StyleProp<ViewStyle>;
}) {
  const engine = getEngine();
  const player = useSyncExternalStore(engine.subscribePlayer, engine.currentPlayer);
  const playing = usePlayerStore((state) => state.playing);
  if (!player) return <View style={style} />;
  return (
    <VideoView
      ref={holdView}
      player={player}
      style={style}
      contentFit={fit}
      // Black until the first picture: the last one of the title before would stand there.
      useExoShutter
      allowsPictureInPicture
      startsPictureInPictureAutomatically={playing}
      onFirstFrameRender={() => engine.pictureShown()}
      onPictureInPictureStart={() => engine.pipChanged(true)}
      onPictureInPictureStop={() => engine.pipChanged(false)}
    />
  );
}

function holdView(view: VideoViewHandle | null) {
  const engine = getEngine();
  engine.smallWindow.view = view;
  return () => {
    if (engine.smallWindow.view === view) engine.smallWindow.view = null;
  };
}
