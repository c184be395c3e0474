import { Text } from 'react-native';
import type { VodKind } from '@/iptv/vod/records';
import { font } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { tvFont, tvm } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { EmptyState } from '@/ui/states';
import { KIND } from './texts';

/** A TV's pages have no bar that would name them. */
export function TvTitle({ title }: { title: string }) {
  const styles = useStyles(makeStyles);
  return (
    <Text accessibilityRole="header" numberOfLines={1} style={styles.title}>
      {title}
    </Text>
  );
}

export const NoProvider = ({ kind }: { kind: VodKind }) => (
  <EmptyState icon={KIND[kind].icon} title="No IPTV provider" message="Add a provider in Live TV first." />
);

/** A word in the place of a list. */
export function Note({ text, centred = false }: { text: string; centred?: boolean }) {
  const styles = useStyles(makeStyles);
  return <Text style={[styles.note, centred && styles.centred]}>{text}</Text>;
}

const makeStyles = createStyles(({ c }) => ({
  title: { ...(isTvModern ? tvFont(tvm.type.pageTitle) : font(type.title1)), color: c.text, flexShrink: 1 },
  note: { ...font(type.subheadline), color: c.text2 },
  centred: { textAlign: 'center', marginTop: spacing.xxl },
}));
