import { useState } from 'react';
import { Text, View } from 'react-native';
import { type ProfileRow, profileRows } from '@/registry/faces';
import { useShown } from '@/registry/shown';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, spacing, type } from '@/theme/tokens';
import { TvScrollView } from '@/tvfocus/scroll';
import { Icon } from '@/ui/icon';
import { makeSheetStyles, Sheet, SheetRow } from '@/ui/sheet';
import { AccountHeader, AccountList } from './profileAccounts';

/** Until the sheet is on its way out: what opens next mustn't come up behind it. */
const ACTION_DELAY_MS = 180;

/** Runs an action once the menu has closed. */
export type RunAfterMenu = (action: () => void) => void;

/** The signed-in account, the others to change to, and what isn't in the tabs. */
export function ProfileMenu({ visible, onClose }: { visible: boolean; onClose(): void }) {
  const run: RunAfterMenu = (action) => {
    onClose();
    setTimeout(action, ACTION_DELAY_MS);
  };
  return (
    <Sheet visible={visible} doneLabel="Done" onClose={onClose}>
      <Menu run={run} close={onClose} />
    </Sheet>
  );
}

function Menu({ run, close }: { run: RunAfterMenu; close(): void }) {
  const styles = useStyles(makeStyles);
  const [accountsOpen, setAccountsOpen] = useState(false);
  return (
    <TvScrollView style={styles.scroll} contentContainerStyle={styles.content}>
      <AccountHeader open={accountsOpen} onPress={() => setAccountsOpen(!accountsOpen)} />
      {accountsOpen && <AccountList run={run} close={close} />}
      <MenuRows run={run} />
    </TvScrollView>
  );
}

function MenuRows({ run }: { run: RunAfterMenu }) {
  const { shown: rows, late } = useShown(profileRows);
  return (
    <View style={useStyles(makeSheetStyles).group}>
      {late}
      {rows.map((row) => (
        <Row key={row.label} {...row} last={row === rows.at(-1)} onPress={() => run(row.onPress)} />
      ))}
    </View>
  );
}

function Row({ label, icon, detail, destructive, last, onPress }: ProfileRow & { last: boolean }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const { rowText } = useStyles(makeSheetStyles);
  return (
    <SheetRow last={last} accessibilityLabel={detail ? `${label}, ${detail}` : label} onPress={onPress}>
      <Icon name={icon} size={scaled(iconSize.sm)} color={destructive ? c.danger : c.accent} grows />
      <Text numberOfLines={1} style={[rowText, destructive && { color: c.danger }]}>
        {label}
      </Text>
      {detail && (
        <Text numberOfLines={1} style={styles.detail}>
          {detail}
        </Text>
      )}
    </SheetRow>
  );
}

const makeStyles = createStyles(({ c }) => ({
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { gap: spacing.md },
  detail: { ...font(type.subheadline), color: c.text2, maxWidth: '50%' },
}));
