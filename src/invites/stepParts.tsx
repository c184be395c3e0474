import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { makeFormStyles } from '@/signin/formPage';
import { font, scaled, TITLE_GROWTH } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';

export function StepHead({ title, children }: { title: string; children?: ReactNode }) {
  const styles = useStyles(makeFormStyles);
  return (
    <View style={styles.head}>
      <Text accessibilityRole="header" maxFontSizeMultiplier={TITLE_GROWTH} style={styles.title}>
        {title}
      </Text>
      {children && <Text style={styles.subtitle}>{children}</Text>}
    </View>
  );
}

export function StepCard({ children, alerts = false }: { children: string; alerts?: boolean }) {
  const styles = useStyles(makeStyles);
  return (
    <View accessible accessibilityRole={alerts ? 'alert' : undefined} style={styles.card}>
      <Text style={styles.cardText}>{children}</Text>
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  card: { padding: scaled(spacing.lg), borderRadius: radius.lg, backgroundColor: c.surface2 },
  cardText: { ...font(type.body), color: c.text },
}));
