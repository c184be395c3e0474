import { useState } from 'react';
import { Text, View } from 'react-native';
import { font } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { nearby } from '@/together/controllers';
import { wifiQr } from '@/together/joinCode';
import { useTogetherStore } from '@/together/store';
import { Button } from '@/ui/button';
import { QrCode } from '@/ui/qrCode';

// Pictures to scan, for who doesn't find a room.

const CODE_SIZE = 180;

/** The host's, for the others. */
export function JoinCodes() {
  const styles = useStyles(makeStyles);
  const code = useTogetherStore(({ joinCode }) => joinCode);
  if (!code) return null;
  return (
    <View style={styles.card}>
      <QrCode value={code.link} size={CODE_SIZE} label="The session code. Scan it on the other device." />
      <Text selectable accessibilityLabel={`Code: ${[...code.short].join(' ')}`} style={styles.code}>
        {code.short}
      </Text>
    </View>
  );
}

/** A failure that the system's settings can help with. */
const SETTINGS_HINT = /permission|location|settings|allow/i;

/** A network that this phone makes where there is none. */
export function Hotspot() {
  const styles = useStyles(makeStyles);
  const hotspot = useTogetherStore((state) => state.hotspot);
  const isHost = useTogetherStore(({ role }) => role === 'host');
  const mode = useTogetherStore(({ kind, sheet }) =>
    kind === 'audio' || sheet.where === 'music' ? 'Listen together' : 'Watch together',
  );
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  const [isUnavailable, setUnavailable] = useState(false);

  async function make() {
    setBusy(true);
    setFailure(null);
    try {
      setUnavailable(!(await nearby().makeHotspot()));
    } catch (reason) {
      setFailure(reason instanceof Error ? reason.message : String(reason));
    }
    setBusy(false);
  }

  if (hotspot)
    return (
      <>
        <View style={styles.card}>
          <QrCode
            value={wifiQr(hotspot.ssid, hotspot.password)}
            size={CODE_SIZE}
            label="The Wi-Fi code. Scan it on the other device to join the Wi-Fi."
          />
          <Fact name="Wi-Fi" value={hotspot.ssid} />
          {!!hotspot.password && <Fact name="Password" value={hotspot.password} />}
        </View>
        <Text style={styles.note}>
          {isHost
            ? `1. Scan this on the other device to join the Wi-Fi. 2. Then scan the session code or open ${mode}.`
            : `Join this Wi-Fi on the other device, then open ${mode} there.`}
        </Text>
        <Button
          variant="tonal"
          title="Stop the hotspot"
          icon="xmark"
          onPress={() => void nearby().stopHotspot()}
        />
      </>
    );
  if (isUnavailable)
    return (
      <Text style={styles.note}>
        Turn on the hotspot of this phone: Settings &gt; Connections &gt; Mobile Hotspot. Then the other
        device joins it.
      </Text>
    );
  return (
    <>
      <Button
        variant="tonal"
        title="Create a hotspot for this session"
        icon="personalhotspot"
        lines={2}
        loading={isBusy}
        onPress={() => void make()}
      />
      {failure !== null && <Text style={styles.warning}>{failure}</Text>}
      {failure !== null && SETTINGS_HINT.test(failure) && (
        <Button
          variant="smallTonal"
          title="Open Settings"
          icon="gearshape"
          containerStyle={styles.aside}
          onPress={() => void nearby().openSettings()}
        />
      )}
      <Text style={styles.note}>
        This phone makes a Wi-Fi network for the session. It needs no mobile data.
      </Text>
    </>
  );
}

function Fact({ name, value }: { name: string; value: string }) {
  const styles = useStyles(makeStyles);
  return (
    <View style={styles.fact}>
      <Text style={styles.note}>{name}</Text>
      <Text selectable style={styles.value}>
        {value}
      </Text>
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  card: {
    alignItems: 'center',
    gap: spacing.md,
    padding: spacing.lg,
    backgroundColor: c.surface,
    borderRadius: radius.lg,
  },
  code: { ...font(type.title2), color: c.text, letterSpacing: 1, textAlign: 'center' },
  fact: { alignItems: 'center', gap: spacing.xxs },
  value: { ...font(type.body), color: c.text, textAlign: 'center' },
  note: { ...font(type.footnote), color: c.text2, marginHorizontal: spacing.lg },
  warning: { ...font(type.footnote), color: c.warning, marginHorizontal: spacing.lg },
  aside: { alignSelf: 'flex-start' },
}));
