import { Text } from 'react-native';
import type { VodKind } from '@/iptv/vod/records';
import { font } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { EmptyState } from '@/ui/states';
import { KIND } from './texts';

export const NoProvider = ({ kind }: { kind: VodKind }) => (
  <EmptyState icon={KIND[kind].icon} title="No IPTV provider" message="Add a provider in Live TV first." />
);

/** A word in the place of a list. */
export function Note({ text, centred = false }: { text: string; centred?: boolean }) {
  const styles = useStyles(makeStyles);
  return <Text style={[styles.note, centred && styles.centred]}>{text}</Text>;
}

const makeStyles = createStyles(({ c }) => ({
  note: { ...font(type.subheadline), color: c.text2 },
  centred: { textAlign: 'center', marginTop: spacing.xxl },
}));
