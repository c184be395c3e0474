import { useShallow } from 'zustand/react/shallow';
import { usePlayerStore } from '@/playback/store';
import { usePlaybackSettings } from '@/settings/playback';
import { ChannelSheet } from './channelSheet';
import { PlayerSheet } from './playerSheet';
import { closeSheet, usePlayerScreen } from './screenState';
import { pictureSections, playbackSections, streamInfo } from './sheetSections';
import { trackSections } from './trackSections';

/** The choices of the video player: tracks, channels, quality and speed, and the picture's fit. */
export function OptionSheets() {
  const sheet = usePlayerScreen((state) => state.sheet);
  const fit = usePlayerScreen((state) => state.fit);
  const playing = usePlayerStore(
    useShallow(({ now, video, rate, embedded }) => ({ now, video, rate, embedded })),
  );
  const limits = usePlaybackSettings(
    useShallow(({ wifiBitrate, cellularBitrate }) => ({ wifiBitrate, cellularBitrate })),
  );
  return (
    <>
      <PlayerSheet
        visible={sheet === 'tracks'}
        title="Audio & Subtitles"
        sections={playing.now ? trackSections(playing.now, playing.embedded) : []}
        onClose={closeSheet}
      />
      <ChannelSheet live={playing.now?.live} visible={sheet === 'channels'} />
      <PlayerSheet
        visible={sheet === 'settings'}
        title="Playback"
        info={streamInfo(playing)}
        sections={playbackSections(playing, limits)}
        onClose={closeSheet}
      />
      <PlayerSheet
        visible={sheet === 'screen'}
        title="Screen Size"
        sections={pictureSections(fit)}
        onClose={closeSheet}
      />
    </>
  );
}
