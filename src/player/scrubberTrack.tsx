import { StyleSheet, View } from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { isTV } from '@/theme/flags';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import type { SeekBar } from './seekBar';
import { c, player, playerTvModern, pt } from './tokens';

const TRACK = isTvModern ? u(playerTvModern.track) : player.track;
const TRACK_ACTIVE = isTvModern ? u(playerTvModern.trackActive) : player.trackActive;
const THUMB = isTvModern ? u(playerTvModern.thumbWidth) : player.thumb;
const FOCUS_BORDER = pt(3);
const { trackColor, bufferedColor } = isTvModern ? playerTvModern : player;

type BarProps = { bar: SeekBar; width: number };

/** `marks`: chapter starts, as shares of the length. */
export function ScrubberTrack({ bar, width, marks }: BarProps & { marks: number[] }) {
  const { active } = bar;
  const growth = useAnimatedStyle(() => ({
    transform: [{ scaleY: 1 + active.get() * (TRACK_ACTIVE / TRACK - 1) }],
  }));
  return (
    <Animated.View style={[styles.track, growth]}>
      {/* Before the width is known they would cover all of it. */}
      {width > 0 && (
        <>
          <Fill share={bar.buffered} width={width} color={bufferedColor} />
          <Fill share={bar.progress} width={width} color={player.playedColor} />
        </>
      )}
      {marks.map((mark) => (
        <View key={mark} style={[styles.mark, { left: mark * width - player.chapterGap / 2 }]} />
      ))}
    </Animated.View>
  );
}

/** By itself, so that its first frame knows the width. */
function Fill({ share, width, color }: { share: SharedValue<number>; width: number; color: string }) {
  const place = useAnimatedStyle(() => ({ transform: [{ translateX: (share.get() - 1) * width }] }));
  return <Animated.View style={[styles.fill, { backgroundColor: color }, place]} />;
}

export function ScrubberThumb({ bar, width }: BarProps) {
  const { progress, active } = bar;
  const place = useAnimatedStyle(() => {
    const translateX = progress.get() * width - THUMB / 2;
    if (isTvModern) return { opacity: active.get(), transform: [{ translateX }] };
    const transform = [{ translateX }, { scale: 1 + 0.15 * active.get() }];
    return isTV ? { borderWidth: Math.max(0, active.get() * FOCUS_BORDER), transform } : { transform };
  });
  return <Animated.View style={[styles.thumb, place]} />;
}

const styles = StyleSheet.create({
  track: { height: TRACK, borderRadius: TRACK / 2, overflow: 'hidden', backgroundColor: trackColor },
  fill: { ...StyleSheet.absoluteFill },
  mark: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    width: player.chapterGap,
    backgroundColor: player.chapterMarkColor,
  },
  thumb: {
    position: 'absolute',
    left: 0,
    width: THUMB,
    backgroundColor: player.playedColor,
    borderColor: c.accent,
    ...(isTvModern
      ? { height: u(playerTvModern.thumbHeight), borderRadius: u(playerTvModern.thumbRadius) }
      : { height: THUMB, borderRadius: THUMB / 2, boxShadow: '0 1px 4px rgba(0,0,0,0.35)' }),
  },
});
