import { StyleSheet, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { LARGE_TEXT, useLayout } from '@/theme/layout';
import { spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from '@/ui/button';
import type { IconName } from '@/ui/icon';
import { TvButton } from '@/ui/tvButtons';

export type PlayButton = { label: string; icon: IconName; accessibilityLabel?: string; onPress(): void };

/** What plays a whole list, above it. On a TV the screen's focus begins on the first one. */
export function PlayButtons({
  buttons,
  disabled = false,
}: {
  buttons: readonly PlayButton[];
  disabled?: boolean;
}) {
  const { fontScale } = useLayout();
  if (isTvModern)
    return (
      <View style={styles.tvRow}>
        {buttons.map((button, at) => (
          <TvButton
            key={button.label}
            {...button}
            variant={at === 0 ? 'primary' : 'text'}
            firstFocus={at === 0}
          />
        ))}
      </View>
    );
  const stacked = fontScale >= LARGE_TEXT;
  return (
    <View style={[styles.row, stacked && styles.stacked]}>
      {buttons.map(({ label, ...button }, at) => (
        <Button
          key={label}
          title={label}
          {...button}
          variant="tonalAccent"
          // On a TV a button that can't be pressed loses the focus.
          disabled={disabled && !isTV}
          preferredFocus={isTV && at === 0}
          containerStyle={!stacked && styles.share}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  tvRow: { flexDirection: 'row', gap: u(24) },
  // On a TV the focused one grows: the wider it is, the further it reaches over the other.
  row: { flexDirection: 'row', ...(isTV ? { gap: u(32), maxWidth: u(900) } : { gap: spacing.sm }) },
  stacked: { flexDirection: 'column' },
  share: { flex: 1 },
});
