import { useState } from 'react';
import { Text, View } from 'react-native';
import { useOffline, useOnlineStore } from '@/net/reachability';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, spacing, type } from '@/theme/tokens';
import { openTogetherSheet } from '@/together/store';
import { Button } from '@/ui/button';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { useOfflineEntries } from './offlineMode';
import { openTabRoot } from './tabRoots';

const MESSAGE = 'Offline. Showing downloaded and cached items.';

/** Says that the server can't be reached, until it is hidden or the server is back. */
export function OfflineBanner({
  flush = false,
  entries = false,
}: {
  /** The page gives the side margins. */
  flush?: boolean;
  /** Offers the ways to what works without the server. */
  entries?: boolean;
}) {
  const styles = useStyles(makeStyles);
  const { c } = useTheme();
  const { gutter } = useLayout();
  const offline = useOffline();
  const spell = useOnlineStore((state) => state.offlineCount);
  const [hiddenSpell, setHiddenSpell] = useState(-1);
  return (
    <>
      {offline && hiddenSpell !== spell && (
        <View style={[styles.banner, { marginHorizontal: flush ? 0 : gutter }]}>
          <View role="alert" aria-label={MESSAGE} style={styles.row}>
            <Icon name="wifi.exclamationmark" size={scaled(iconSize.sm)} color={c.text2} />
            <Text style={styles.text}>{MESSAGE}</Text>
            <Touchable
              kind="icon"
              hitSlop={spacing.md}
              radius={radius.pill}
              accessibilityRole="button"
              accessibilityLabel="Hide this message"
              onPress={() => setHiddenSpell(spell)}
            >
              <Icon name="xmark" size={scaled(iconSize.sm)} color={c.text2} />
            </Touchable>
          </View>
          {entries && <OfflineEntryLinks />}
        </View>
      )}
    </>
  );
}

function OfflineEntryLinks() {
  const styles = useStyles(makeStyles);
  const { downloads, joinNearby, count } = useOfflineEntries();
  if (!downloads && !joinNearby) return null;
  return (
    <View style={styles.links}>
      {downloads && (
        <Button
          variant="smallTonal"
          style={styles.link}
          title={`Downloads · ${count}`}
          onPress={() => openTabRoot('downloads')}
        />
      )}
      {joinNearby && (
        <Button
          variant="smallTonal"
          style={styles.link}
          title="Join a nearby session"
          onPress={() => openTogetherSheet('join')}
        />
      )}
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  banner: {
    gap: spacing.md,
    // On a TV the buttons above it grow.
    marginTop: isTV ? scaled(spacing.lg) : 0,
    marginBottom: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.md,
    borderRadius: radius.lg,
    backgroundColor: c.surface2,
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  text: { ...font(type.footnote), flex: 1, color: c.text },
  // The banner has the colour that such buttons have elsewhere.
  link: isTV ? {} : { backgroundColor: c.surface3 },
  links: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
}));
