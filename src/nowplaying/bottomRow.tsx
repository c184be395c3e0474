import { type ReactNode, useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { sleepRemaining } from '@/audio/sleepTimer';
import { useAudioStore } from '@/audio/store';
import { usePlayerStore } from '@/playback/store';
import { c } from '@/player/tokens';
import { font } from '@/theme/text';
import { iconSize, radius, spacing, type } from '@/theme/tokens';
import { formatTime } from '@/ui/format';
import { Glass } from '@/ui/glass';
import { Icon, type IconName } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { openSheet, pressPanel, useLyrics, useScreen, useShownPanel } from './screen';

/** The way to lyrics and queue; for an audiobook that to its speed, sleep timer and chapters. */
export function BottomRow({ low }: { low: boolean }) {
  const longForm = useAudioStore((state) => state.longForm);
  return longForm ? <BookPills /> : <SongButtons low={low} />;
}

/** How many songs are still to come. */
export const useUpcoming = (): number =>
  useAudioStore(({ queue }) => (queue.index < 0 ? 0 : queue.entries.length - queue.index - 1));

/** Beside two columns the queue is always there, so that its button marks nothing. */
const useQueueMark = (): boolean => {
  const panel = useShownPanel();
  return !useScreen(({ wide }) => wide) && panel === 'queue';
};

function SongButtons({ low }: { low: boolean }) {
  const hasLyrics = useLyrics() !== null;
  const panel = useShownPanel();
  const upcoming = useUpcoming();
  const queueShows = useQueueMark();
  return (
    <View style={[styles.buttons, !low && styles.high]}>
      {hasLyrics ? (
        <BottomButton
          icon="quote.bubble"
          label="Lyrics"
          active={panel === 'lyrics'}
          onPress={() => pressPanel('lyrics')}
        />
      ) : (
        <View style={styles.button} />
      )}
      <BottomButton
        icon="list.bullet"
        label={upcoming ? `Queue, ${upcoming} up next` : 'Queue'}
        active={queueShows}
        onPress={() => pressPanel('queue')}
      />
    </View>
  );
}

type BottomButtonProps = { icon: IconName; label: string; active: boolean; onPress(): void };

function BottomButton({ icon, label, active, onPress }: BottomButtonProps) {
  return (
    <Touchable
      kind="icon"
      radius={radius.pill}
      hitSlop={6}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ selected: active }}
      onPress={onPress}
      style={({ pressed }) => [styles.button, active && styles.on, pressed && styles.pressed]}
    >
      <Icon name={icon} size={iconSize.md} color={active ? c.onAccent : c.textOnMedia} />
    </Touchable>
  );
}

function BookPills() {
  const rate = usePlayerStore((state) => state.rate);
  const hasChapters = usePlayerStore(({ now }) => !!now?.chapters.length);
  const queueShows = useQueueMark();
  return (
    <View style={styles.pills}>
      <Pill label={`Speed ${rate}×`} onPress={() => openSheet('speed')}>
        <Text style={styles.pillText}>{Math.round(rate * 100) / 100}×</Text>
      </Pill>
      <SleepPill />
      {hasChapters ? (
        <Pill label="Chapters" onPress={() => openSheet('chapters')}>
          <PillIcon name="list.bullet" />
        </Pill>
      ) : (
        <Pill label="Queue" active={queueShows} onPress={() => pressPanel('queue')}>
          <PillIcon name="list.bullet" />
        </Pill>
      )}
    </View>
  );
}

function SleepPill() {
  const sleep = useAudioStore((state) => state.sleep);
  const [now, setNow] = useState(Date.now);
  const counts = sleep.kind === 'minutes';
  useEffect(() => {
    if (!counts) return;
    const tick = () => setNow(Date.now());
    tick();
    const timer = setInterval(tick, 1000);
    return () => clearInterval(timer);
  }, [counts]);
  const left = sleepRemaining(sleep, now);
  const isOn = sleep.kind !== 'off';
  return (
    <Pill
      label={isOn ? 'Sleep timer, on' : 'Sleep timer'}
      active={isOn}
      flex={1.4}
      onPress={() => openSheet('sleep')}
    >
      <PillIcon name="moon.zzz" />
      <Text style={styles.pillText}>
        {left !== null ? formatTime(Math.ceil(left / 1000)) : isOn ? 'End' : 'Sleep'}
      </Text>
    </Pill>
  );
}

const PillIcon = ({ name }: { name: IconName }) => (
  <Icon name={name} size={iconSize.sm} color={c.textOnMedia} />
);

type PillProps = { label: string; flex?: number; active?: boolean; onPress(): void; children: ReactNode };

function Pill({ label, flex = 1, active = false, onPress, children }: PillProps) {
  return (
    <Touchable
      kind="button"
      radius={PILL_HEIGHT / 2}
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
      containerStyle={{ flex }}
      style={({ pressed }) => pressed && styles.pressed}
    >
      <Glass style={[styles.pill, active && styles.activePill]}>{children}</Glass>
    </Touchable>
  );
}

const PILL_HEIGHT = 44;

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', justifyContent: 'space-around' },
  high: { paddingTop: spacing.sm },
  button: {
    width: 44,
    height: 44,
    borderRadius: 22,
    alignItems: 'center',
    justifyContent: 'center',
  },
  on: { backgroundColor: c.accent },
  pressed: { opacity: 0.6 },
  pills: { flexDirection: 'row', gap: spacing.sm + 2 },
  pill: {
    height: PILL_HEIGHT,
    borderRadius: PILL_HEIGHT / 2,
    borderWidth: 1,
    borderColor: 'transparent',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.xs + 2,
  },
  activePill: { borderColor: c.accent },
  pillText: { ...font(type.subheadline, { tabular: true }), fontWeight: '600', color: c.textOnMedia },
});
