import type { Ref } from 'react';
import { type GestureResponderEvent, StyleSheet, View } from 'react-native';
import type { ImageServer } from '@/accounts/session';
import type { Chapter } from '@/playback/chapters';
import { usePlayerStore } from '@/playback/store';
import type { TrickplayInfo } from '@/playback/trickplay';

import { player } from './tokens';

/** Times in seconds. */
export type ScrubberProps = {
  position: number;
  /** 0 while it isn't known. */
  duration: number;
  buffered: number;
  playing: boolean;
  chapters: Chapter[];
  trickplay: TrickplayInfo | null;
  server: ImageServer | null;
  itemId: string;
  mediaSourceId?: string;
  /** Room between each end of the bar and the edge of the screen, into which the preview may reach. */
  gutter: number;
  onSeek: (seconds: number) => void;
  /** True when a finger takes the thumb, false when it lets go. */
  onScrubbing: (scrubbing: boolean) => void;
  /** Where the remote has moved the thumb to; null while it follows the position. */
  tvTarget?: number | null;
  onTvFocus?: (focused: boolean) => void;
  onTvSelect?: () => void;
  tvRef?: Ref<View>;
  tvPreferredFocus?: boolean;
};

/** The seek bar of the players. */
export function Scrubber({ position, duration, onSeek }: ScrubberProps) {
  const share = duration > 0 ? Math.min(1, position / duration) : 0;
  const seek = (event: GestureResponderEvent) => {
    const bar = event.currentTarget as unknown as HTMLElement;
    onSeek((event.nativeEvent.locationX / Math.max(1, bar.offsetWidth ?? 1)) * duration);
  };
  return (
    <View onStartShouldSetResponder={() => true} onResponderRelease={seek} style={styles.band}>
      <View style={styles.track}>
        <View style={[styles.played, { width: `${share * 100}%` }]} />
      </View>
    </View>
  );
}

export type PlayerScrubberProps = Omit<ScrubberProps, 'position' | 'duration' | 'buffered'>;

/** The seek bar of what plays. */
export function PlayerScrubber(props: PlayerScrubberProps) {
  const position = usePlayerStore((state) => state.position);
  const duration = usePlayerStore((state) => state.duration);
  const buffered = usePlayerStore((state) => state.buffered);
  return <Scrubber {...props} position={position} duration={duration} buffered={buffered} />;
}

const styles = StyleSheet.create({
  band: { height: player.scrubberHitHeight, justifyContent: 'center' },
  track: {
    height: player.track,
    borderRadius: player.track / 2,
    overflow: 'hidden',
    backgroundColor: player.trackColor,
  },
  played: { height: '100%', backgroundColor: player.playedColor },
});
