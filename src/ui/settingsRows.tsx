import type { ReactNode } from 'react';
import { type AccessibilityRole, StyleSheet, Switch, Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, type Theme, useStyles, useTheme } from '@/theme/theme';
import { iconSize, mediaColors, radius, sizes, spacing, type } from '@/theme/tokens';
import { startScale, tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvFocusGuide } from '@/tvfocus/page';
import { Icon, type IconName } from './icon';
import { Touchable } from './touchable';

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

/** A TV shows focus by the row's own highlight. */
type PressState = { pressed: boolean; hovered: boolean; focused: boolean };
const isLit = ({ pressed, hovered, focused }: PressState) => pressed || hovered || (focused && !isTV);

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
}: SettingsRowProps) {
  const { c } = useTheme();
  const styles = useStyles(makeSettingsStyles);
  return (
    <Touchable
      kind="row"
      onPress={onPress}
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
        <View style={styles.trailing}>
          {trailing ?? (
            <Icon
              name="chevron.right"
              size={isTvModern ? u(24) : scaled(iconSize.sm - 2)}
              color={c.text3}
              weight="semibold"
            />
          )}
        </View>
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

export type SettingsSwitchProps = { value: boolean; onChange: (value: boolean) => void; label: string };

/** The switch at the end of a settings row. The row toggles as well, and alone takes a remote's focus. */
export function SettingsSwitch({ value, onChange, label }: SettingsSwitchProps) {
  const { c } = useTheme();
  const control = (
    <Switch
      value={value}
      onValueChange={onChange}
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

const line = { flexDirection: 'row', alignItems: 'center' } as const;

const shared = ({ c }: Theme) =>
  ({
    // A value that finds no room beside its label stands below it.
    texts: {
      ...line,
      flex: 1,
      flexWrap: 'wrap',
      justifyContent: 'space-between',
      columnGap: isTvModern ? u(20) : scaled(spacing.md),
    },
    flex: { flex: 1 },
    page: { backgroundColor: c.bgGrouped },
    rowBorder: { borderBottomWidth: sizes.hairline, borderBottomColor: c.separator },
    rowPressed: { backgroundColor: c.surface3 },
    actionRow: { justifyContent: 'center' },
    labels: { flexShrink: 1 },
  }) as const;

const classic = (theme: Theme) => {
  const { c, scheme } = theme;
  return {
    ...shared(theme),
    content: { padding: spacing.lg, paddingBottom: spacing.huge * 2 },
    inner: {
      width: '100%',
      maxWidth: scaled(sizes.settingsMaxWidth),
      alignSelf: 'center',
      gap: spacing.xxl,
    },
    account: {
      minHeight: scaled(sizes.settingsAccountRow + 12),
      gap: scaled(spacing.md),
      paddingHorizontal: scaled(spacing.lg),
    },
    name: { ...font(type.headline), color: c.text },
    muted: { ...font(type.subheadline), color: c.text2, marginTop: spacing.xxs },
    section: { gap: spacing.sm - 2 },
    sectionTitle: {
      ...font(type.footnote),
      letterSpacing: 0.4,
      color: c.text2,
      marginLeft: scaled(spacing.lg),
    },
    footer: { ...font(type.footnote), color: c.text2, marginHorizontal: scaled(spacing.lg) },
    card: {
      backgroundColor: c.surface,
      borderRadius: radius.lg,
      borderCurve: 'continuous',
      overflow: 'hidden',
    },
    rowPad: { ...line, paddingLeft: scaled(spacing.lg), gap: scaled(spacing.md) },
    row: { ...line, minHeight: scaled(sizes.settingsRow), gap: scaled(spacing.md) },
    rowBody: {
      flex: 1,
      justifyContent: 'space-between',
      gap: scaled(spacing.sm),
      paddingRight: scaled(spacing.lg),
      paddingVertical: spacing.sm,
    },
    leading: {
      width: scaled(sizes.settingsIcon),
      height: scaled(sizes.settingsIcon),
      borderRadius: sizes.settingsIconRadius,
      borderCurve: 'continuous',
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: scheme === 'light' ? c.text3 : c.surface3,
    },
    label: { ...font(type.body), color: c.text, flexShrink: 1 },
    detail: { ...font(type.footnote), color: c.text2 },
    trailing: { ...line, gap: scaled(spacing.sm) },
    value: { ...font(type.body), color: c.text2, flexShrink: 1 },
    destructive: { ...font(type.body), color: c.danger, textAlign: 'center' },
  } as const;
};

const modern = (theme: Theme) => {
  const { c } = theme;
  const rowText = {
    ...tvFont(tvm.type.body),
    fontSize: u(30),
    lineHeight: u(36),
    fontWeight: '500',
  } as const;
  return {
    ...shared(theme),
    content: { paddingHorizontal: u(tvm.size.gutter), paddingTop: 0, paddingBottom: u(96) },
    inner: { width: u(1120), maxWidth: '100%', alignSelf: 'flex-start', gap: u(tvm.size.sectionGap) },
    account: { minHeight: u(120), gap: u(20), paddingHorizontal: u(24) },
    name: { ...tvFont(tvm.type.rowTitle), color: c.text },
    muted: { ...tvFont(tvm.type.body), color: c.text2 },
    section: { gap: u(12) },
    sectionTitle: { ...tvFont(tvm.type.eyebrow), color: c.text3, marginLeft: u(24) },
    footer: {
      ...tvFont(tvm.type.meta),
      fontSize: u(24),
      lineHeight: u(32),
      fontWeight: '400',
      color: c.text3,
      marginHorizontal: u(24),
    },
    card: { backgroundColor: c.surface, borderRadius: u(20), borderCurve: 'continuous', overflow: 'hidden' },
    rowPad: { ...line, paddingLeft: u(24), gap: u(20) },
    row: { ...line, minHeight: u(tvm.size.listRowHeight), gap: u(20) },
    rowBody: {
      flex: 1,
      justifyContent: 'space-between',
      gap: u(12),
      paddingRight: u(24),
      paddingVertical: u(8),
    },
    leading: { width: u(34), height: u(34), alignItems: 'center', justifyContent: 'center' },
    label: { ...rowText, color: c.text, flexShrink: 1 },
    detail: { ...tvFont(tvm.type.tileMeta), color: c.text2 },
    trailing: { ...line, gap: u(12) },
    value: { ...tvFont(tvm.type.body), color: c.text2, flexShrink: 1 },
    destructive: { ...rowText, color: c.danger, textAlign: 'center' },
  } as const;
};

/** For pages of settings and for rows of a screen's own, so that they match. */
export const makeSettingsStyles = createStyles((theme) => (isTvModern ? modern(theme) : classic(theme)));
