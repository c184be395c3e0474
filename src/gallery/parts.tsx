import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { Touchable } from '@/ui/touchable';

/** One control in its states, under a heading, where a remote stops so that the page scrolls to it. */
export function Section({ title, children }: { title: string; children: ReactNode }) {
  const { c } = useTheme();
  const heading = <Text style={[font(type.footnote), { color: c.text3 }]}>{title}</Text>;
  return (
    <View style={{ gap: scaled(spacing.md), marginBottom: scaled(spacing.xxxl) }}>
      {isTV ? <Touchable containerStyle={{ alignSelf: 'flex-start' }}>{heading}</Touchable> : heading}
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
