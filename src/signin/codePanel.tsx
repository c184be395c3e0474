import { Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { useTvBack } from '@/tvfocus/remote';
import { Button } from '@/ui/button';
import { QrCode } from '@/ui/qrCode';
import { makeFormStyles, WIDE } from './formPage';
import { quickConnectLink } from './login';

type CodePanelProps = { code: string; serverId: string; approved: boolean; onCancel: () => void };

/** The Quick Connect code to approve on another device. */
export function CodePanel({ code, serverId, approved, onCancel }: CodePanelProps) {
  const form = useStyles(makeFormStyles);
  const styles = useStyles(makeStyles);
  useTvBack(true, onCancel);
  return (
    <>
      <Text style={form.subtitle}>
        Scan the code with your phone's camera to approve in Quorvane. Or enter this code in Jellyfin under
        Settings, Quick Connect:
      </Text>
      <View style={styles.codes}>
        <View style={styles.qr}>
          <QrCode
            value={quickConnectLink(code, serverId)}
            size={scaled(isTV ? 240 : 180)}
            label="QR code: opens Quick Connect in Quorvane on your phone"
          />
        </View>
        <Text selectable={!isTV} accessibilityLabel={`Code ${[...code].join(' ')}`} style={styles.code}>
          {code}
        </Text>
      </View>
      <Text accessibilityLiveRegion="polite" style={form.subtitle}>
        {approved ? 'Approved. Signing in…' : 'Waiting for approval. This page signs in by itself.'}
      </Text>
      <Button containerStyle={WIDE} title="Cancel" variant="tonal" onPress={onCancel} preferredFocus={isTV} />
    </>
  );
}

const makeStyles = createStyles(({ c }) => ({
  codes: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    gap: isTvModern ? u(56) : scaled(spacing.xxl),
  },
  qr: { borderRadius: scaled(radius.lg), overflow: 'hidden' },
  code: {
    ...(isTvModern
      ? tvFont({ ...tvm.type.hero, letterSpacing: 6 }, { tabular: true })
      : font({ ...type.display, letterSpacing: 4 }, { tabular: true })),
    color: c.text,
  },
}));
