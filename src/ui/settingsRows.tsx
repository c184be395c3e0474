import type { ReactNode } from 'react';
import type { AccessibilityRole } from 'react-native';
import { View } from 'react-native';
import { createStyles } from '@/theme/theme';
import type { IconName } from './icon';

export function Group({ children }: { title?: string; footer?: string; children: ReactNode }) {
  return <View>{children}</View>;
}

export type SettingsRowProps = {
  icon: IconName;
  label: string;
  value?: string;
  onPress?: () => void;
  /** No separator under the row. */
  last?: boolean;
  /** Takes the chevron's place. */
  trailing?: ReactNode;
  role?: AccessibilityRole;
  checked?: boolean;
};

export function SettingsRow(_props: SettingsRowProps) {
  return null;
}

export function InfoRow(_props: { icon: IconName; label: string; value: string; last?: boolean }) {
  return null;
}

export function ActionRow(_props: { label: string; onPress: () => void; disabled?: boolean }) {
  return null;
}

export function LeadingIcon(_props: { name: IconName }) {
  return null;
}

/** The switch at the end of a settings row. The row itself toggles as well. */
export function SettingsSwitch(_props: {
  value: boolean;
  onChange: (value: boolean) => void;
  label: string;
}) {
  return null;
}

export const makeSettingsStyles = createStyles(() => ({
  flex: {},
  page: {},
  content: {},
  inner: {},
  account: {},
  name: {},
  muted: {},
  section: {},
  sectionTitle: {},
  footer: {},
  card: {},
  rowPad: {},
  row: {},
  rowBody: {},
  rowBorder: {},
  rowPressed: {},
  leading: {},
  label: {},
  trailing: {},
  value: {},
  actionRow: {},
  destructive: {},
}));
