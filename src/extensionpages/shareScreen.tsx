import { useState } from 'react';
import { Text } from 'react-native';
import { runShareTarget, shareTargetsFor, type TargetOfExtension } from '@/extensions/flows/shareTargets';
import { takesLinks } from '@/extensions/manifest';
import { useExtensions } from '@/extensions/store';
import { goBack } from '@/navigation/goTo';
import { usePageParams } from '@/navigation/params';
import { makeFormStyles, WIDE } from '@/signin/formPage';
import { useStyles } from '@/theme/theme';
import { Button } from '@/ui/button';
import { Group, SettingsRow } from '@/ui/settingsRows';
import { EmptyState } from '@/ui/states';
import { TextField } from '@/ui/textField';
import { ModalPage } from './modalPage';

/** Sends a link, typed or shared by another app, to an extension that takes it. */
export function ShareScreen() {
  const { url, text } = usePageParams<{ url?: string; text?: string }>();
  const canSend = useExtensions(({ list }) =>
    list.some(({ enabled, manifest }) => enabled && takesLinks(manifest)),
  );
  return (
    <ModalPage title="Send link" modal={false} onClose={goBack}>
      {canSend ? (
        // Another text may be shared while this page is open.
        <ShareForm key={url || text} initial={url || text || ''} />
      ) : (
        <EmptyState
          icon="square.grid.2x2"
          title="No extension takes links"
          message="Add an extension that takes links in Settings, Extensions."
        />
      )}
    </ModalPage>
  );
}

const keyOf = ({ ext, target }: TargetOfExtension) => `${ext.manifest.id}.${target.id}`;

function ShareForm({ initial }: { initial: string }) {
  const styles = useStyles(makeFormStyles);
  const [text, setText] = useState(initial);
  const [sendingTo, setSendingTo] = useState<string | null>(null);
  const installed = useExtensions(({ list }) => list);
  const { link, targets } = shareTargetsFor(text, installed);
  const send = async (chosen: TargetOfExtension) => {
    if (!link || sendingTo !== null) return;
    setSendingTo(keyOf(chosen));
    await runShareTarget(chosen.ext, chosen.target, link);
    setSendingTo(null);
  };
  return (
    <>
      <TextField
        label="Link"
        placeholder="https://"
        value={text}
        onChangeText={setText}
        autoFocus={!initial}
        autoCapitalize="none"
        autoCorrect={false}
        keyboardType="url"
      />
      {text !== '' && !link && (
        <Text style={styles.note}>This is not a link. A link starts with http:// or https://.</Text>
      )}
      {link && !targets.length && <Text style={styles.note}>No extension takes links from this site.</Text>}
      {targets.length > 0 && (
        <Group title="Send to">
          {targets.map((one, at) => (
            <SettingsRow
              key={keyOf(one)}
              icon="square.grid.2x2"
              label={one.target.title}
              value={sendingTo === keyOf(one) ? 'Sending' : one.ext.manifest.name}
              onPress={() => void send(one)}
              last={at === targets.length - 1}
            />
          ))}
        </Group>
      )}
      {link && <Button title="Done" variant="tonal" containerStyle={WIDE} onPress={goBack} />}
    </>
  );
}
