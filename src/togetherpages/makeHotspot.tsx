import { useState } from 'react';
import { Text } from 'react-native';
import { font } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { nearby } from '@/together/controllers';
import { Button } from '@/ui/button';

/** A failure that the system's settings can help with. */
const SETTINGS_HINT = /permission|location|settings|allow/i;

/** Makes a network of this phone where there is none. */
export function MakeHotspot() {
  const styles = useStyles(makeStyles);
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
      {failure !== null && (
        <Text role="alert" style={styles.failure}>
          {failure}
        </Text>
      )}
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

const makeStyles = createStyles(({ c }) => ({
  note: { ...font(type.footnote), color: c.text2, marginHorizontal: spacing.lg },
  failure: { ...font(type.footnote), color: c.warning, marginHorizontal: spacing.lg },
  aside: { alignSelf: 'flex-start', marginLeft: spacing.lg },
}));
