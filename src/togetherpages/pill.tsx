import { Text, View } from 'react-native';
import { playerState } from '@/playback/store';
import { font } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { dark, radius, spacing, type } from '@/theme/tokens';
import { openTogetherSheet, useTogetherStore } from '@/together/store';
import { Glass } from '@/ui/glass';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { togetherLabel } from './togetherLabel';

/** Over the players, while this device is in a session. */
export function TogetherPill({ top, left, right }: { top: number; left: number; right?: number }) {
  const styles = useStyles(makeStyles);
  const label = useTogetherStore(togetherLabel);
  if (label === null) return null;
  return (
    <View style={[styles.place, { top, left, right }, right !== undefined && styles.centred]}>
      <Touchable
        radius={radius.pill}
        accessibilityRole="button"
        accessibilityLabel={`${label}. Open the session.`}
        onPress={() => openTogetherSheet(playerState().owner === 'audio' ? 'music' : 'player')}
      >
        <Glass style={styles.pill}>
          <Icon name="person.2.fill" size={16} color={dark.textOnMedia} />
          <Text numberOfLines={1} style={styles.text}>
            {label}
          </Text>
        </Glass>
      </Touchable>
    </View>
  );
}

const makeStyles = createStyles(() => ({
  place: { position: 'absolute', pointerEvents: 'box-none' },
  centred: { alignItems: 'center' },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 34,
    paddingHorizontal: spacing.md,
    borderRadius: radius.pill,
  },
  text: { ...font(type.footnote), fontWeight: '600', flexShrink: 1, color: dark.textOnMedia },
}));
