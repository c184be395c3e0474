import { ActivityIndicator, Text, View } from 'react-native';
import { useConnection } from '@/net/connection';
import { connectionLine } from '@/net/connectionTexts';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TextControl } from './rowParts';
import { checkAgain } from './serverChanges';

/** Whether the app reaches a server, and how. */
export function ConnectionStatus({ serverId, inset }: { serverId: string; inset: boolean }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const connection = useConnection(serverId);
  const { text, detail, tone } = connectionLine(connection);
  const dot = { ok: c.success, warning: c.warning, muted: c.text3 }[tone];
  return (
    <View accessibilityLiveRegion="polite" style={[styles.block, inset && styles.inset]}>
      <View style={styles.line}>
        <View style={[styles.dot, { backgroundColor: dot }]} />
        <Text accessibilityLabel={detail ? `${text}. ${detail}` : text} style={styles.text}>
          {text}
        </Text>
        {connection.checking && (
          <ActivityIndicator size="small" color={c.text3} accessibilityLabel="Checking" />
        )}
        {/* A button that went would hand the remote's focus, and its next press, to the row below. */}
        {(isTV || !connection.checking) && (
          <TextControl label="Check again" color={c.accent} onPress={() => checkAgain(serverId)} />
        )}
      </View>
      {detail && <Text style={styles.detail}>{detail}</Text>}
    </View>
  );
}

const dotSize = scaled(8);
const dotGap = scaled(spacing.sm);

const makeStyles = createStyles(({ c }) => ({
  block: {
    gap: spacing.xs,
    paddingHorizontal: isTvModern ? u(24) : scaled(spacing.lg),
    paddingVertical: isTvModern ? u(16) : scaled(spacing.md),
  },
  inset: { borderTopWidth: sizes.hairline, borderTopColor: c.separator },
  // With large letters the button goes below the text.
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: dotGap },
  dot: { width: dotSize, height: dotSize, borderRadius: dotSize / 2 },
  text: {
    ...(isTvModern ? tvFont(tvm.type.body) : font(type.subheadline)),
    color: c.text,
    flex: 1,
    minWidth: '60%',
  },
  detail: {
    ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)),
    color: c.text2,
    marginLeft: dotSize + dotGap,
  },
}));
