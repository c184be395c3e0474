import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { audioSession } from '@/audio/session';
import { useAudioStore } from '@/audio/store';
import { chapterAt } from '@/playback/chapters';
import { useShownPosition } from '@/playback/groupGates';
import { usePlayerStore } from '@/playback/store';
import { Scrubber } from '@/player/scrubber';
import { c } from '@/player/tokens';
import { font } from '@/theme/text';
import { spacing, type } from '@/theme/tokens';
import { formatTime } from '@/ui/format';

const nothing = () => {};

/** The seek bar with the time gone, the time left, and what there is to say between them. */
export function TimeRow() {
  return (
    <View>
      <SeekBar />
      <View style={styles.labels}>
        <TimeGone />
        <Caption />
        <TimeLeft />
      </View>
    </View>
  );
}

function SeekBar() {
  const position = useShownPosition();
  const duration = usePlayerStore((state) => state.duration);
  const playing = usePlayerStore((state) => state.playing);
  const chapters = usePlayerStore(({ now }) => now?.chapters) ?? [];
  const itemId = usePlayerStore(({ now }) => now?.item.Id) ?? '';
  return (
    <Scrubber
      position={position}
      duration={duration}
      buffered={duration}
      playing={playing}
      chapters={chapters}
      trickplay={null}
      server={null}
      itemId={itemId}
      gutter={spacing.xl}
      onSeek={(seconds) => audioSession().seekTo(seconds)}
      onScrubbing={nothing}
    />
  );
}

function TimeGone() {
  const seconds = usePlayerStore(({ position }) => Math.floor(position));
  return <Text style={styles.time}>{formatTime(seconds)}</Text>;
}

export const useTimeLeft = (): string =>
  usePlayerStore(({ duration, position }) => `\u2212${formatTime(Math.max(0, duration - position))}`);

function TimeLeft() {
  return <Text style={[styles.time, styles.right]}>{useTimeLeft()}</Text>;
}

/** Why nothing plays, or null. */
export const useFailure = (): string | null =>
  usePlayerStore(({ status, error }) => (status === 'error' ? error || 'Playback failed' : null));

function Caption() {
  const failure = useFailure();
  const resumed = useJustResumed();
  const chapter = usePlayerStore(({ now, position }) => chapterAt(now?.chapters ?? [], position)?.name);
  const longForm = useAudioStore((state) => state.longForm);
  const format = useAudioStore((state) => state.format);
  const text = failure ?? (resumed ? 'Resumes where you left off' : (longForm && chapter) || format);
  return (
    <Text
      numberOfLines={1}
      accessibilityLiveRegion={failure ? 'polite' : 'none'}
      style={[styles.caption, !!failure && styles.failure]}
    >
      {text}
    </Text>
  );
}

const NOTICE_MS = 4000;

/** For a moment after an audiobook went on where it had been left. */
function useJustResumed(): boolean {
  const resumedAt = useAudioStore((state) => state.resumedAt);
  const [over, setOver] = useState<number | null>(null);
  useEffect(() => {
    if (resumedAt === null) return;
    const left = NOTICE_MS - (Date.now() - resumedAt);
    const timer = setTimeout(() => setOver(resumedAt), Math.max(0, left));
    return () => clearTimeout(timer);
  }, [resumedAt]);
  return resumedAt !== null && over !== resumedAt;
}

const styles = StyleSheet.create({
  labels: { flexDirection: 'row', alignItems: 'center', marginTop: -spacing.xs },
  time: {
    ...font(type.caption1, { tabular: true }),
    fontWeight: '500',
    color: 'rgba(255,255,255,0.66)',
    minWidth: 56,
  },
  right: { textAlign: 'right' },
  failure: { ...font(type.caption1), fontWeight: '600', color: c.textOnMedia },
  caption: { ...font(type.caption2), flex: 1, textAlign: 'center', color: 'rgba(255,255,255,0.75)' },
});
