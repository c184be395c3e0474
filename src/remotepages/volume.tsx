import { Text, View } from 'react-native';
import { remoteCommands, volumeStep } from '@/remote/controls';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { Control } from './control';
import { useRemoteActions } from './hooks';
import type { ToldPlayer } from './told';

const STEP = 10;

/** How loud the other player is. */
export function Volume({ told: { player, tell } }: { told: ToldPlayer }) {
  const styles = useStyles(makeStyles);
  const { setVolume, toggleMute } = useRemoteActions();
  const { volume, mute } = remoteCommands(player);
  const { VolumeLevel, IsMuted } = player.PlayState ?? {};
  const id = player.Id ?? '';
  const step = (delta: number) => {
    const level = volumeStep(VolumeLevel, delta);
    void tell(setVolume(id, level), { VolumeLevel: level });
  };
  return (
    <View style={styles.row}>
      {mute && (
        <Control
          selected={IsMuted === true}
          icon={IsMuted ? 'speaker.slash.fill' : 'speaker.wave.2.fill'}
          label={IsMuted ? 'Unmute' : 'Mute'}
          onPress={() => tell(toggleMute(id), { IsMuted: !IsMuted })}
        />
      )}
      {volume && (
        <View style={styles.steps}>
          <Control icon="speaker.fill" label="Volume down" onPress={() => step(-STEP)} />
          <Text accessibilityLiveRegion="polite" style={styles.level}>
            {typeof VolumeLevel === 'number' ? `Volume ${VolumeLevel}` : 'Volume'}
          </Text>
          <Control icon="speaker.wave.3.fill" label="Volume up" onPress={() => step(STEP)} />
        </View>
      )}
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  row: {
    alignSelf: 'stretch',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: scaled(spacing.lg),
    paddingTop: scaled(spacing.lg),
    borderTopWidth: sizes.hairline,
    borderTopColor: c.separator,
  },
  steps: {
    flexDirection: 'row',
    alignItems: 'center',
    borderRadius: radius.pill,
    backgroundColor: c.surface2,
  },
  level: {
    ...font(type.subheadline, { tabular: true }),
    color: c.text,
    minWidth: scaled(92),
    textAlign: 'center',
  },
}));
