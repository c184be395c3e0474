import { Text } from 'react-native';
import { openFullPlayer } from '@/playback/player';
import { playerState } from '@/playback/store';
import { breakpoints, useWindowFrame } from '@/theme/layout';
import { font, TITLE_GROWTH } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { openTogetherSheet, useTogetherStore } from '@/together/store';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { togetherLabel, togetherWord } from './togetherLabel';

/** By then the full player stands still. */
const PLAYER_OPENS_MS = 350;

/** In the mini player: what plays there plays for others, too. */
export function TogetherChip() {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const label = useTogetherStore(togetherLabel);
  const { width } = useWindowFrame();
  if (label === null) return null;
  const isRound = width < breakpoints.medium;
  return (
    <Touchable
      kind="button"
      radius={radius.pill}
      hitSlop={6}
      accessibilityRole="button"
      accessibilityLabel={`${label}. Open the session.`}
      onPress={openInPlayer}
      style={[styles.chip, isRound && styles.round]}
    >
      <Icon name="person.2.fill" size={14} color={c.accent} />
      {!isRound && (
        <Text numberOfLines={1} maxFontSizeMultiplier={TITLE_GROWTH} style={styles.text}>
          {togetherWord(label)}
        </Text>
      )}
    </Touchable>
  );
}

function openInPlayer(): void {
  const place = playerState().owner === 'audio' ? 'music' : 'player';
  openFullPlayer();
  setTimeout(() => openTogetherSheet(place), PLAYER_OPENS_MS);
}

const SIZE = 28;

const makeStyles = createStyles(({ c }) => ({
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.xs,
    height: SIZE,
    paddingHorizontal: spacing.sm,
    borderRadius: radius.pill,
    backgroundColor: c.accentSoft,
  },
  round: { width: SIZE, paddingHorizontal: 0 },
  text: { ...font(type.caption1), fontWeight: '600', color: c.accent },
}));
