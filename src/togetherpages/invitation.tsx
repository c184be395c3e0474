import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { Button } from '@/ui/button';

const MOST_SHOWN = 3;

/** On Home: what others watch or hear now, each with the way in. */
export function Invitations({ title, children }: { title?: string; children: readonly ReactNode[] }) {
  const styles = useStyles(makeStyles);
  const { gutter } = useLayout();
  const more = children.length - MOST_SHOWN;
  if (!children.length) return null;
  return (
    <View accessibilityRole="summary" style={[styles.card, { marginHorizontal: gutter }]}>
      {title && <Text style={styles.title}>{title}</Text>}
      {children.slice(0, MOST_SHOWN)}
      {more > 0 && <Text style={styles.detail}>{`+${more} more in Together`}</Text>}
    </View>
  );
}

type InvitationProps = {
  /** Who is there, or what plays. */
  picture: ReactNode;
  title: string;
  detail?: string;
  isJoining?: boolean;
  join(): void;
};

export function Invitation({ picture, title, detail, isJoining, join }: InvitationProps) {
  const styles = useStyles(makeStyles);
  return (
    <View style={styles.row}>
      {picture}
      <View style={styles.texts}>
        <Text numberOfLines={detail ? 1 : 2} style={styles.title}>
          {title}
        </Text>
        {!!detail && (
          <Text numberOfLines={1} style={styles.detail}>
            {detail}
          </Text>
        )}
      </View>
      <Button
        title="Join"
        variant="small"
        accessibilityLabel={`Join ${title}`}
        loading={isJoining}
        onPress={join}
      />
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  card: {
    maxWidth: sizes.sheetMaxWidth,
    gap: spacing.md,
    marginBottom: spacing.lg,
    padding: spacing.lg,
    borderRadius: radius.lg,
    backgroundColor: c.surface2,
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  texts: { flex: 1, minWidth: 0 },
  title: { ...font(type.headline), color: c.text },
  detail: { ...font(type.footnote), color: c.text2 },
}));
