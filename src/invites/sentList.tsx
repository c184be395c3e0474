import { Text, View } from 'react-native';
import { RowSeparator, TextControl } from '@/servers/rowParts';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { FocusCell, useFocusPlace } from '@/tvfocus/place';
import { Button } from '@/ui/button';
import { Group } from '@/ui/settingsRows';
import { INVITE_DAYS } from './inviteLink';
import { inviteDate } from './inviteTexts';
import { Note } from './note';
import type { SentInviteEntry } from './sentInvites';

type SentListProps = {
  entries: readonly SentInviteEntry[] | undefined;
  isError: boolean;
  /** The one that is being changed. */
  busyId: string | null;
  onSendAgain: (entry: SentInviteEntry) => void;
  onRevoke: (entry: SentInviteEntry) => void;
};

/** Who was invited and hasn't come. */
export function SentList({ entries, isError, ...actions }: SentListProps) {
  const place = useFocusPlace(entries ?? [], ({ record }) => record.userId);
  const pending = entries?.filter(({ state }) => state === 'pending').length;
  return (
    <Group
      title={pending ? `Pending invites · ${pending}` : 'Pending invites'}
      footer={`People who did not sign in yet. An invite works for ${INVITE_DAYS} days. Send again makes a new link for ${INVITE_DAYS} more days; the old link stops working. When an invite expires, Quorvane deletes the account that was never used.`}
    >
      {!entries &&
        (isError ? <Note warns text="Could not load the users of this server." /> : <Note text="Loading." />)}
      {entries?.length === 0 && <Note text="No pending invites." />}
      {entries?.map((entry, at) => (
        <FocusCell key={entry.record.userId} place={place} id={entry.record.userId} index={at}>
          <InviteRow entry={entry} {...actions} />
          {at < entries.length - 1 && <RowSeparator start={scaled(spacing.lg)} />}
        </FocusCell>
      ))}
    </Group>
  );
}

function inviteRowText({ state, expiresAt }: SentInviteEntry): string {
  const word = state === 'pending' ? 'Expires' : 'Expired';
  if (Number.isFinite(expiresAt)) return `${word} ${inviteDate(expiresAt)}`;
  return state === 'pending' ? '' : word;
}

function InviteRow({
  entry,
  busyId,
  onSendAgain,
  onRevoke,
}: { entry: SentInviteEntry } & Pick<SentListProps, 'busyId' | 'onSendAgain' | 'onRevoke'>) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const { userName, userId } = entry.record;
  const isPending = entry.state === 'pending';
  return (
    <View style={styles.row}>
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.name}>
          {userName}
        </Text>
        <Text style={[styles.date, { color: isPending ? c.text2 : c.warning }]}>{inviteRowText(entry)}</Text>
      </View>
      <View style={styles.buttons}>
        <Button
          title="Send again"
          variant="smallTonal"
          accessibilityLabel={`Send the invite for ${userName} again`}
          loading={busyId === userId}
          disabled={busyId !== null && busyId !== userId}
          onPress={() => onSendAgain(entry)}
        />
        <TextControl
          label={isPending ? 'Revoke' : 'Remove'}
          color={isPending ? c.danger : c.text2}
          accessibilityLabel={
            isPending ? `Revoke the invite for ${userName}` : `Remove the expired invite for ${userName}`
          }
          onPress={() => onRevoke(entry)}
        />
      </View>
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: scaled(spacing.md),
    paddingHorizontal: scaled(spacing.lg),
    paddingVertical: scaled(spacing.md),
  },
  buttons: { flexDirection: 'row', alignItems: 'center', gap: scaled(spacing.md) },
  texts: { flexGrow: 1, flexShrink: 1, minWidth: scaled(120) },
  name: { ...font(type.body), color: c.text },
  date: font(type.footnote),
}));
