import type { ReactNode } from 'react';
import { type AccessibilityRole, StyleSheet, Switch, Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { scaled } from '@/theme/text';
import { useStyles, useTheme } from '@/theme/theme';
import { iconSize, mediaColors } from '@/theme/tokens';
import { startScale, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvFocusGuide } from '@/tvfocus/page';
import { Icon, type IconName } from './icon';
import { makeSettingsStyles } from './settingsStyles';
import { isLit, Touchable } from './touchable';

/** A titled card of rows with a note under it. */
export function Group({ title, footer, children }: { title?: string; footer?: string; children: ReactNode }) {
  const styles = useStyles(makeSettingsStyles);
  return (
    <View style={styles.section}>
      {!!title && (
        <Text accessibilityRole="header" style={styles.sectionTitle}>
          {title.toUpperCase()}
        </Text>
      )}
      <View style={styles.card}>{children}</View>
      {!!footer && <Text style={styles.footer}>{footer}</Text>}
    </View>
  );
}

/** The square with a symbol at the start of a row. */
export function LeadingIcon({ name }: { name: IconName }) {
  const { c } = useTheme();
  const styles = useStyles(makeSettingsStyles);
  return (
    <View style={styles.leading}>
      {isTvModern ? (
        <Icon name={name} size={u(34)} color={c.text2} />
      ) : (
        <Icon name={name} size={scaled(iconSize.sm - 1)} color={mediaColors.white} />
      )}
    </View>
  );
}

/** At the end of a row that leads somewhere. `open`: for one that opens on the spot, whether it has. */
export function Chevron({ open }: { open?: boolean }) {
  const { c } = useTheme();
  return (
    <Icon
      name={open === undefined ? 'chevron.right' : open ? 'chevron.up' : 'chevron.down'}
      size={isTvModern ? u(24) : scaled(iconSize.sm - 2)}
      color={c.text3}
      weight="semibold"
    />
  );
}

/** Marks the row of the choice that is in force. */
export function Checkmark() {
  const { c } = useTheme();
  return (
    <Icon
      name="checkmark"
      size={isTvModern ? u(30) : scaled(iconSize.sm)}
      color={c.accent}
      weight="semibold"
    />
  );
}

export type SettingsRowProps = {
  icon: IconName;
  label: string;
  value?: string;
  /** Stands under the label: for one too long to stand beside it. */
  detail?: string;
  onPress?: () => void;
  /** No separator under the row. */
  last?: boolean;
  /** Takes the chevron's place. */
  trailing?: ReactNode;
  role?: AccessibilityRole;
  checked?: boolean;
  disabled?: boolean;
};

export function SettingsRow({
  icon,
  label,
  value,
  detail,
  onPress,
  last,
  trailing,
  role = 'button',
  checked,
  disabled,
}: SettingsRowProps) {
  const styles = useStyles(makeSettingsStyles);
  return (
    <Touchable
      kind="row"
      onPress={onPress}
      disabled={disabled}
      accessibilityRole={role}
      accessibilityLabel={[label, value ?? detail].filter(Boolean).join(': ')}
      accessibilityState={checked === undefined ? undefined : { checked }}
      style={(state) => [styles.rowPad, isLit(state) && styles.rowPressed]}
    >
      <LeadingIcon name={icon} />
      <View style={[styles.row, styles.rowBody, !last && styles.rowBorder]}>
        <View style={styles.texts}>
          <View style={styles.labels}>
            <Text numberOfLines={2} style={styles.label}>
              {label}
            </Text>
            {!!detail && (
              <Text numberOfLines={2} style={styles.detail}>
                {detail}
              </Text>
            )}
          </View>
          {!!value && (
            <Text numberOfLines={1} style={styles.value}>
              {value}
            </Text>
          )}
        </View>
        <View style={styles.trailing}>{trailing ?? <Chevron />}</View>
      </View>
    </Touchable>
  );
}

/** A row to read; its value can be selected and copied. */
export function InfoRow({
  icon,
  label,
  value,
  last,
}: {
  icon: IconName;
  label: string;
  value: string;
  last?: boolean;
}) {
  const styles = useStyles(makeSettingsStyles);
  return (
    <View accessible accessibilityLabel={`${label}: ${value}`} style={styles.rowPad}>
      <LeadingIcon name={icon} />
      <View style={[styles.row, styles.rowBody, !last && styles.rowBorder]}>
        <View style={styles.texts}>
          <Text style={styles.label}>{label}</Text>
          <Text selectable={!isTV} numberOfLines={1} style={styles.value}>
            {value}
          </Text>
        </View>
      </View>
    </View>
  );
}

/** A final or destructive action, in a group of its own. */
export function ActionRow({
  label,
  onPress,
  disabled,
}: {
  label: string;
  onPress: () => void;
  disabled?: boolean;
}) {
  const styles = useStyles(makeSettingsStyles);
  return (
    <Touchable
      kind="row"
      onPress={onPress}
      disabled={disabled}
      accessibilityRole="button"
      accessibilityLabel={label}
      style={(state) => [styles.row, styles.actionRow, isLit(state) && styles.rowPressed]}
    >
      <Text style={styles.destructive}>{label}</Text>
    </Touchable>
  );
}

// A browser would hand the click on to the row, which toggles as well.
const inBrowser = {
  activeThumbColor: mediaColors.white,
  onClick: (event: { stopPropagation(): void }) => event.stopPropagation(),
};

export type SettingsSwitchProps = {
  value: boolean;
  onChange: (value: boolean) => void;
  label: string;
  disabled?: boolean;
};

/** The switch at the end of a settings row. The row toggles as well, and alone takes a remote's focus. */
export function SettingsSwitch({ value, onChange, label, disabled }: SettingsSwitchProps) {
  const { c } = useTheme();
  const control = (
    <Switch
      value={value}
      onValueChange={onChange}
      disabled={disabled}
      accessibilityLabel={label}
      aria-hidden={isTV}
      trackColor={{ true: c.accent, false: c.surface3 }}
      thumbColor={mediaColors.white}
      {...inBrowser}
      style={isTV && styles.tvSwitch}
    />
  );
  return isTV ? <TvFocusGuide focusable={false}>{control}</TvFocusGuide> : control;
}

// The system draws a switch in one size only.
const styles = StyleSheet.create({
  tvSwitch: { transform: [{ scale: 2 * startScale }], transformOrigin: 'right' },
});
