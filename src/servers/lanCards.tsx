import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from '@/ui/button';
import { Icon, type IconName } from '@/ui/icon';
import { ROW_ICON } from '@/ui/settingsStyles';
import type { LanHelpKind } from './lanHelp';

type CardProps = {
  icon: IconName;
  title: string;
  body: string;
  tone?: 'accent' | 'warning';
  /** Buttons. */
  children?: ReactNode;
};

export function Card({ icon, title, body, tone = 'accent', children }: CardProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const isWarning = tone === 'warning';
  return (
    <View accessibilityRole="summary" style={styles.card}>
      <View style={styles.line}>
        <View style={[styles.badge, { backgroundColor: isWarning ? c.surface3 : c.accentSoft }]}>
          <Icon name={icon} size={ROW_ICON} color={isWarning ? c.warning : c.accent} />
        </View>
        <View style={styles.texts}>
          <Text accessibilityRole="header" style={styles.title}>
            {title}
          </Text>
          <Text style={styles.body}>{body}</Text>
        </View>
      </View>
      {children && <View style={styles.buttons}>{children}</View>}
    </View>
  );
}

export function LanPrimerCard({ onContinue, onSkip }: { onContinue: () => void; onSkip: () => void }) {
  return (
    <Card
      icon="wifi"
      title="Find servers on your network"
      body="Quorvane needs local network access to reach a server at home."
    >
      <Button
        title="Not now"
        variant="smallTonal"
        accessibilityLabel="Not now. I use an internet address."
        onPress={onSkip}
      />
      <Button title="Continue" variant="small" onPress={onContinue} />
    </Card>
  );
}

const HELP: Record<LanHelpKind, { title: string; body: string; settings: boolean }> = {
  'lan-access': {
    title: 'Local network access is off',
    body: 'Quorvane cannot reach servers on this network. Turn on Local Network for Quorvane in Settings. An internet address still works.',
    settings: true,
  },
  'lan-access-vpn': {
    title: 'Local network access is off',
    body: 'Quorvane cannot reach this server. Turn on Local Network for Quorvane in Settings. If you use a VPN such as WireGuard, check that it is connected.',
    settings: true,
  },
  vpn: {
    title: 'Cannot reach the server',
    body: 'If you use a VPN such as WireGuard, check that it is connected. Or make sure you are on the same network as the server.',
    settings: false,
  },
  tailscale: {
    title: 'Cannot reach the server over Tailscale',
    body: 'This address is on a Tailscale network. Check that Tailscale is connected on this device, then try again.',
    settings: false,
  },
};

/** What to do when a server nearby can't be reached. */
export function LanAccessHelp({
  kind = 'lan-access',
  onOpenSettings,
}: {
  kind?: LanHelpKind;
  onOpenSettings: () => void;
}) {
  const { title, body, settings } = HELP[kind];
  return (
    <Card icon="wifi.exclamationmark" tone="warning" title={title} body={body}>
      {settings && <Button title="Open Settings" variant="small" onPress={onOpenSettings} />}
    </Card>
  );
}

const makeStyles = createStyles(({ scheme, c }) => ({
  card: {
    width: '100%',
    gap: spacing.md,
    padding: isTvModern ? u(24) : scaled(spacing.lg),
    borderRadius: isTvModern ? u(20) : scaled(radius.lg),
    borderCurve: 'continuous',
    // On a white page a white card has only its edge.
    ...(scheme === 'light' && { borderWidth: 1, borderColor: c.separator }),
    backgroundColor: c.surface,
  },
  line: { flexDirection: 'row', gap: isTvModern ? u(20) : scaled(spacing.md) },
  badge: {
    width: isTvModern ? u(64) : scaled(40),
    height: isTvModern ? u(64) : scaled(40),
    borderRadius: isTvModern ? u(16) : scaled(radius.md),
    borderCurve: 'continuous',
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1, gap: spacing.xxs },
  title: isTvModern
    ? { ...tvFont(tvm.type.body), fontWeight: '600', color: c.text }
    : { ...font(type.subheadline), fontWeight: '600', color: c.text },
  body: isTvModern
    ? { ...tvFont(tvm.type.tileMeta), lineHeight: u(32), color: c.text2 }
    : { ...font(type.footnote), color: c.text2 },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: spacing.sm },
}));
