import { useEffect, useRef } from 'react';
import { Text, View } from 'react-native';
import { shareText } from '@/actions/share';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { focusView } from '@/tvfocus/engine';
import { TvButtonRow } from '@/tvfocus/page';
import { Button } from '@/ui/button';
import { QrCode } from '@/ui/qrCode';
import { Group } from '@/ui/settingsRows';
import { toastWarning } from '@/ui/toast';
import { inviteDate } from './inviteTexts';
import type { SentLink } from './sending';

const QR_SIZE = 220;
/** In bytes. Above it the dots are too fine for a phone's camera. */
const QR_MAX = 1000;

export async function shareInvite({ message }: SentLink, serverName: string): Promise<void> {
  if ((await shareText(message, `Join ${serverName}`)) === 'failed')
    toastWarning('Could not open the share sheet. Use the QR code or copy the link.');
}

/** The link that was just made: once it is closed nobody can show it again. */
export function SentCard({
  sent,
  serverName,
  onDone,
}: {
  sent: SentLink;
  serverName: string;
  onDone: () => void;
}) {
  const styles = useStyles(makeStyles);
  const { userName, link, expiresAt } = sent;
  const hasCode = link.length <= QR_MAX;
  const buttons = useRef<View>(null);
  useEffect(() => {
    // A TV shows the card by going there; what sent the invite is off now.
    if (isTV && link) focusView(buttons.current);
  }, [link]);
  return (
    <Group
      title={`Invite for ${userName}`}
      footer={`This link works until ${inviteDate(expiresAt)}. Show the QR code to a person in the same room. The link has a one-time password: send it only to this person.`}
    >
      <View style={styles.card}>
        {hasCode ? (
          <QrCode value={link} size={scaled(QR_SIZE)} label={`QR code of the invite to ${serverName}`} />
        ) : (
          <Text style={styles.text}>The link is too long for a QR code. Share it instead.</Text>
        )}
        <TvButtonRow ref={buttons} style={styles.buttons}>
          {!(isTV && hasCode) && (
            <Button
              title="Share again"
              variant="smallTonal"
              onPress={() => void shareInvite(sent, serverName)}
            />
          )}
          <Button title="Done" variant="text" onPress={onDone} />
        </TvButtonRow>
      </View>
    </Group>
  );
}

const makeStyles = createStyles(({ c }) => ({
  card: { alignItems: 'center', gap: scaled(spacing.lg), padding: scaled(spacing.lg) },
  buttons: { flexDirection: 'row', alignItems: 'center', gap: scaled(spacing.md) },
  text: { ...font(type.subheadline), color: c.text2, textAlign: 'center' },
}));
