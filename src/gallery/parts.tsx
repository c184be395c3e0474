import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { font, scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';

/** One control in its states, under a heading. */
export function Section({ title, children }: { title: string; children: ReactNode }) {
  const { c } = useTheme();
  return (
    <View style={{ gap: scaled(spacing.md), marginBottom: scaled(spacing.xxxl) }}>
      <Text style={[font(type.footnote), { color: c.text3 }]}>{title}</Text>
      {children}
    </View>
  );
}

/** States beside each other, in as many lines as they need. */
export function Line({ children }: { children: ReactNode }) {
  return (
    <View style={{ flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: scaled(spacing.lg) }}>
      {children}
    </View>
  );
}
