import { router } from 'expo-router';
import { Text } from 'react-native';
import { readClipboard } from '@/platform/clipboard';
import { makeFormStyles, WIDE } from '@/signin/formPage';
import { useStyles } from '@/theme/theme';
import { Button } from '@/ui/button';
import { payloadFromText } from './inviteLink';
import { setIncomingInvite } from './pending';

const openInvites = () => router.push('/accept-invite');

async function paste(): Promise<void> {
  const payload = payloadFromText((await readClipboard()) ?? '');
  if (payload) setIncomingInvite(payload);
  openInvites();
}

/** At the sign-in, for those who were sent a link. */
export function InviteEntry() {
  return (
    <>
      <Text style={useStyles(makeFormStyles).note}>Got an invite?</Text>
      <Button containerStyle={WIDE} title="Paste invite" variant="tonal" onPress={paste} />
      <Button containerStyle={WIDE} title="I have an invite link" variant="text" onPress={openInvites} />
    </>
  );
}
