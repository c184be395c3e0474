import { StyleSheet, Text, View } from 'react-native';
import Animated, { FadeIn, FadeOut, useReducedMotion } from 'react-native-reanimated';
import { usePlayerStore } from '@/playback/store';
import { features } from '@/theme/flags';
import { font } from '@/theme/text';
import { iconSize, motion, radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { formatTime } from '@/ui/format';
import { setAdjusting, wakeControls } from './screenState';
import { c, player, playerTvModern, pt } from './tokens';
import { VolumeControl } from './volumeControl';

function Times({ shadow = false }: { shadow?: boolean }) {
  const position = usePlayerStore((state) => Math.floor(state.position));
  const left = usePlayerStore((state) => Math.floor(Math.max(0, state.duration - state.position)));
  const text = [styles.time, shadow && styles.shadow];
  return (
    <View style={styles.times}>
      <Text style={text}>{formatTime(position)}</Text>
      <View style={styles.end}>
        {features.inAppVolume && !shadow && (
          <VolumeControl
            colors={{ tint: c.textOnMedia, track: player.trackColor }}
            sliderWidth={96}
            glyph={iconSize.sm}
            size={32}
            onAdjusting={setAdjusting}
            onChange={wakeControls}
          />
        )}
        <Text style={text}>{formatTime(left === 0 ? 0 : -left)}</Text>
      </View>
    </View>
  );
}

/** The time gone and the time left, under the seek bar. */
export function TimeLabels() {
  return (
    <View style={styles.labels}>
      <Times />
    </View>
  );
}

/** Where the title is, while it is sought through with the controls hidden. */
export function PeekLine({ bottom, side }: { bottom: number; side: number }) {
  const share = usePlayerStore(({ position, duration }) =>
    duration > 0 ? Math.min(100, Math.round((position / duration) * 1000) / 10) : 0,
  );
  const fades = !useReducedMotion() && !isTvModern;
  return (
    <Animated.View
      entering={fades ? FadeIn.duration(motion.duration.fast) : undefined}
      exiting={fades ? FadeOut.duration(motion.duration.slow) : undefined}
      style={[styles.peek, { bottom, left: side, right: side }]}
    >
      <View style={styles.track}>
        <View style={[styles.played, { width: `${share}%` }]} />
      </View>
      <Times shadow />
    </Animated.View>
  );
}

const track = isTvModern ? u(playerTvModern.track) : pt(4);
const styles = StyleSheet.create({
  times: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  end: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  time: isTvModern
    ? { ...tvFont(tvm.type.meta, { tabular: true }), color: tvm.color.onArt }
    : { ...font(type.mono, { tabular: true }), color: c.textOnMedia },
  shadow: { textShadowColor: c.scrim, textShadowRadius: 4, textShadowOffset: { width: 0, height: 1 } },
  labels: { marginTop: isTvModern ? 0 : -spacing.xs },
  peek: {
    position: 'absolute',
    gap: isTvModern ? u(playerTvModern.rowGap) : spacing.sm,
    pointerEvents: 'none',
  },
  track: {
    height: track,
    borderRadius: radius.pill,
    overflow: 'hidden',
    backgroundColor: isTvModern ? playerTvModern.trackColor : player.trackColor,
  },
  played: { height: '100%', backgroundColor: player.playedColor },
});
