import { StyleSheet, Text, View } from 'react-native';
import { usePlayerStore } from '@/playback/store';
import { c } from '@/player/tokens';
import { font, scaled } from '@/theme/text';
import { mediaColors, radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { formatTime } from '@/ui/format';
import { useFailure, useTimeLeft } from './timeRow';

/** How far the song is. On a TV it only shows: the buttons below it seek. */
export function TvProgress() {
  return (
    <View style={styles.progress}>
      <Bar />
      <View style={styles.times}>
        <TimeGone />
        <Failure />
        <TimeLeft />
      </View>
    </View>
  );
}

function Bar() {
  const share = usePlayerStore(({ position, duration }) =>
    duration > 0 ? Math.min(1, Math.max(0, position / duration)) : 0,
  );
  return (
    <View style={styles.track}>
      <View style={[styles.played, { transform: [{ translateX: `${(share - 1) * 100}%` }] }]} />
    </View>
  );
}

function TimeGone() {
  const seconds = usePlayerStore(({ position }) => Math.floor(position));
  return <Text style={styles.time}>{formatTime(seconds)}</Text>;
}

function TimeLeft() {
  return <Text style={styles.time}>{useTimeLeft()}</Text>;
}

function Failure() {
  const failure = useFailure();
  if (!failure) return null;
  return (
    <Text numberOfLines={1} style={styles.failure}>
      {failure}
    </Text>
  );
}

const line = isTvModern ? tvm.type.meta : type.footnote;
const fontOf = isTvModern ? tvFont : font;

const styles = StyleSheet.create({
  progress: {
    marginTop: isTvModern ? u(40) : scaled(spacing.lg),
    gap: isTvModern ? u(12) : scaled(spacing.xs),
  },
  track: {
    height: isTvModern ? u(8) : scaled(4),
    borderRadius: isTvModern ? u(4) : radius.pill,
    overflow: 'hidden',
    backgroundColor: mediaColors.tvTrack,
  },
  played: { ...StyleSheet.absoluteFill, backgroundColor: mediaColors.white },
  times: { flexDirection: 'row', justifyContent: 'space-between', gap: scaled(spacing.md) },
  time: { ...fontOf(line, { tabular: true }), color: c.textOnMediaSecondary },
  failure: { ...fontOf(line), flexShrink: 1, color: c.textOnMedia },
});
