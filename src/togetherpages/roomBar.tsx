import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { FLOATING_MINI_HEIGHT, ROOM_BAR_HEIGHT, TAB_BAR_HEIGHT, useMiniPlayerVisible } from '@/browse/tabBar';
import { useLayout } from '@/theme/layout';
import { font, TITLE_GROWTH } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { useRoomLabel } from '@/together/labels';
import { openTogetherSheet } from '@/together/store';
import { Glass } from '@/ui/glass';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';

/** Above the tabs while this device is in a session, and the way back into its sheet. */
export function RoomBar() {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const { gutter } = useLayout();
  const bottom = useBottom();
  const label = useRoomLabel();
  if (label === null) return null;
  const [together, ...rest] = label.split(' · ');
  return (
    <View style={[styles.place, { bottom, left: gutter, right: gutter }]}>
      <Touchable
        radius={radius.pill}
        accessibilityRole="button"
        accessibilityLabel={`${label}. Open the session.`}
        onPress={() => openTogetherSheet('room')}
        containerStyle={styles.bar}
        style={({ pressed }) => pressed && styles.pressed}
      >
        <Glass scheme="auto" style={styles.glass}>
          <View style={styles.badge}>
            <Icon name="person.2.fill" size={14} color={c.onAccent} />
          </View>
          <Text numberOfLines={1} maxFontSizeMultiplier={TITLE_GROWTH} style={styles.text}>
            <Text style={styles.bold}>{together}</Text>
            {rest.map((part) => ` · ${part}`).join('')}
          </Text>
          <Icon name="chevron.up" size={14} color={c.text2} weight="semibold" />
        </Glass>
      </Touchable>
    </View>
  );
}

function useBottom(): number {
  const { bottom } = useSafeAreaInsets();
  const hasMini = useMiniPlayerVisible();
  return bottom + TAB_BAR_HEIGHT + spacing.sm + (hasMini ? FLOATING_MINI_HEIGHT + spacing.sm : 0);
}

const makeStyles = createStyles(({ c, shadow }) => ({
  place: { position: 'absolute', alignItems: 'center', pointerEvents: 'box-none' },
  bar: { width: '100%', maxWidth: 400 },
  pressed: { opacity: 0.8 },
  glass: {
    ...shadow('floating'),
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    height: ROOM_BAR_HEIGHT,
    paddingLeft: spacing.sm,
    paddingRight: spacing.lg,
    borderRadius: radius.pill,
    // Nothing blurs the page behind it.
    backgroundColor: c.surface,
  },
  badge: {
    width: 26,
    height: 26,
    borderRadius: 13,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: c.accent,
  },
  text: { ...font(type.subheadline), flex: 1, color: c.text },
  bold: { fontWeight: '600' },
}));
