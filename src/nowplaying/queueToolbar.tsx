import { StyleSheet, Text, View } from 'react-native';
import { useSession } from '@/accounts/session';
import { audioSession } from '@/audio/session';
import { audioState, useAudioStore } from '@/audio/store';
import { haptic } from '@/platform/haptics';
import { useQueueLocked } from '@/playback/groupGates';
import { c } from '@/player/tokens';
import { openAddToPlaylist } from '@/playlists/sheets';
import { usePlaybackSettings } from '@/settings/playback';
import { font } from '@/theme/text';
import { radius, spacing, type } from '@/theme/tokens';
import { Icon, type IconName } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { repeatLook } from './repeat';

/** Above the queue, where there are fingers. `clears`: something is still to come. */
export function QueueToolbar({ clears }: { clears: boolean }) {
  const shuffle = useAudioStore(({ queue }) => queue.shuffle);
  const repeat = useAudioStore(({ queue }) => queue.repeat);
  const similar = usePlaybackSettings((settings) => settings.autoplaySimilar);
  const hasAccount = useSession() !== null;
  const isLocked = useQueueLocked() !== null;
  const session = audioSession();
  const save = () => openAddToPlaylist(audioState().queue.entries.map(({ item }) => item));
  return (
    <View style={styles.bar}>
      <Toggle icon="shuffle" label="Shuffle" active={shuffle} onPress={() => session.toggleShuffle()} />
      <Toggle {...repeatLook(repeat)} active={repeat !== 'off'} onPress={() => session.cycleRepeat()} />
      {!isLocked && (
        <Toggle
          icon="infinity"
          label={`Autoplay similar music ${similar ? 'on' : 'off'}`}
          active={similar}
          onPress={() => session.setAutoplay(!similar)}
        />
      )}
      <View style={styles.space} />
      {hasAccount && <TextButton title="Save" label="Save the queue to a playlist" onPress={save} />}
      {clears && !isLocked && (
        <TextButton title="Clear" label="Clear the queue" onPress={() => session.clearQueue()} />
      )}
    </View>
  );
}

type ToggleProps = { icon: IconName; label: string; active: boolean; onPress(): void };

function Toggle({ icon, label, active, onPress }: ToggleProps) {
  return (
    <Touchable
      kind="button"
      radius={radius.pill}
      hitSlop={4}
      accessibilityRole="switch"
      accessibilityLabel={label}
      accessibilityState={{ checked: active }}
      onPress={() => {
        haptic('selection');
        onPress();
      }}
      style={[styles.toggle, active && styles.on]}
    >
      <Icon name={icon} size={18} color={active ? c.onAccent : c.textOnMedia} weight="semibold" />
    </Touchable>
  );
}

type TextButtonProps = { title: string; label: string; onPress(): void };

const TextButton = ({ title, label, onPress }: TextButtonProps) => (
  <Touchable
    kind="button"
    radius={radius.sm}
    hitSlop={8}
    accessibilityRole="button"
    accessibilityLabel={label}
    onPress={onPress}
    style={styles.textButton}
  >
    <Text style={styles.text}>{title}</Text>
  </Touchable>
);

const HEIGHT = 36;

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, paddingVertical: spacing.sm },
  space: { flex: 1 },
  toggle: {
    width: 44,
    height: HEIGHT,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(255,255,255,0.12)',
  },
  on: { backgroundColor: c.accent },
  textButton: { height: HEIGHT, justifyContent: 'center', paddingHorizontal: spacing.sm },
  text: { ...font(type.subheadline), fontWeight: '600', color: c.textOnMedia },
});
