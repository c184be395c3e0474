import { useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { diagEntries } from '@/basics/diag';
import { formatEntry } from '@/basics/problemReport';
import { writeClipboard } from '@/platform/clipboard';
import { shareSheet } from '@/platform/share';
import { SettingsPage } from '@/servers/settingsPage';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from '@/ui/button';
import { Chevron, Group } from '@/ui/settingsRows';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { TextField } from '@/ui/textField';
import { toast, toastWarning } from '@/ui/toast';
import { Touchable } from '@/ui/touchable';
import { CONTACT } from './maker';
import { reportText } from './reportText';

const TITLE = 'Quorvane problem report';
const SHARE = 'Share report';
const LINES_SHOWN = 200;

async function share(words: string): Promise<void> {
  try {
    await shareSheet({ message: reportText(words), title: TITLE }, { subject: TITLE, dialogTitle: SHARE });
  } catch {
    toastWarning('The report could not be shared. Use Copy report.');
  }
}

async function copy(words: string): Promise<void> {
  if (await writeClipboard(reportText(words))) toast('Report copied', { icon: 'checkmark' });
  else toastWarning('This device cannot copy. Use Share report.');
}

/** Hands the maker what helps to find a fault. */
export function ReportScreen() {
  const styles = useStyles(makeStyles);
  const [words, setWords] = useState('');
  const busy = useRef(false);
  const send = async (way: typeof share) => {
    if (busy.current) return;
    busy.current = true;
    await way(words);
    busy.current = false;
  };
  return (
    <SettingsPage title="Report a problem">
      <View style={styles.column}>
        <TextField
          label="What went wrong?"
          placeholder="For example: I pressed a song. It loaded but did not play."
          value={words}
          onChangeText={setWords}
          multiline
          style={styles.words}
        />
        <Text style={styles.note}>
          The report holds the app version and update, the platform and system version, and the player log. It
          holds no server address, no account and no song names.
        </Text>
        <Button title={SHARE} icon="square.and.arrow.up" onPress={() => send(share)} />
        <Button title="Copy report" icon="doc.text" variant="tonal" onPress={() => send(copy)} />
        <Text selectable={!isTV} style={styles.note}>
          {`Send it to ${CONTACT} or attach it to a GitHub issue.`}
        </Text>
        <Log />
      </View>
    </SettingsPage>
  );
}

/** The log as it was when it was opened. */
function Log() {
  const rows = useStyles(makeSettingsStyles);
  const styles = useStyles(makeStyles);
  const [lines, setLines] = useState<string[] | null>(null);
  const label = lines ? 'Hide log' : 'Show log';
  return (
    <Group>
      <Touchable
        kind="row"
        onPress={() => setLines(lines ? null : diagEntries().slice(-LINES_SHOWN).map(formatEntry))}
        accessibilityRole="button"
        accessibilityLabel={label}
        accessibilityState={{ expanded: lines !== null }}
        style={({ pressed }) => [rows.row, styles.disclosure, pressed && rows.rowPressed]}
      >
        <Text style={rows.label}>{label}</Text>
        <Chevron open={!!lines} />
      </Touchable>
      {lines && (
        <Text selectable={!isTV} style={styles.log}>
          {lines.join('\n') || 'The log is empty.'}
        </Text>
      )}
    </Group>
  );
}

const makeStyles = createStyles(({ c }) => ({
  column: {
    width: '100%',
    maxWidth: isTvModern ? u(880) : scaled(sizes.formMaxWidth),
    alignSelf: isTV ? 'flex-start' : 'center',
    gap: isTvModern ? u(28) : scaled(spacing.lg),
  },
  words: {
    minHeight: 3 * (isTvModern ? u(72) : scaled(sizes.fieldHeight)),
    paddingVertical: isTvModern ? u(20) : scaled(spacing.md),
    textAlignVertical: 'top',
  },
  note: { ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)), color: c.text2 },
  disclosure: { justifyContent: 'space-between', paddingHorizontal: isTvModern ? u(24) : spacing.lg },
  log: {
    ...font(type.caption1),
    fontFamily: 'monospace',
    color: c.text2,
    padding: isTvModern ? u(24) : spacing.lg,
    paddingTop: spacing.sm,
  },
}));
