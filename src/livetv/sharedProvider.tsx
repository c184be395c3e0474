import { useState } from 'react';
import { Text, View } from 'react-native';
import { iptv } from '@/iptv/iptv';
import type { IptvProvider } from '@/iptv/records';
import { SettingsPage } from '@/servers/settingsPage';
import { makeFormStyles, WIDE } from '@/signin/formPage';
import { isTV } from '@/theme/flags';
import { useStyles } from '@/theme/theme';
import { Button } from '@/ui/button';
import { toast, toastWarning } from '@/ui/toast';
import { sharedLabel } from './providerTexts';

/** Where a TV has the page's title. */
const UNDER_TITLE = isTV && ({ textAlign: 'left' } as const);

/** A provider that an administrator lends: to be used, not to be changed. */
export function SharedProvider({
  provider: { id, name, kind },
  sharer,
}: {
  provider: IptvProvider;
  sharer: string;
}) {
  const styles = useStyles(makeFormStyles);
  const [loading, setLoading] = useState(false);
  const reload = async () => {
    setLoading(true);
    await iptv.refresh(id);
    setLoading(false);
    const error = iptv.listError(id);
    if (error) toastWarning(error);
    else toast('Channel list loaded', { icon: 'checkmark' });
  };
  return (
    <SettingsPage title={name}>
      <View style={styles.column}>
        <Text style={[styles.subtitle, UNDER_TITLE]}>{sharedLabel(sharer)}</Text>
        <Text style={[styles.note, UNDER_TITLE]}>
          {`${kind === 'm3u' ? 'M3U playlist' : 'Xtream'}. Only ${sharer} can change or remove this provider. You can add its channels to your favourites.`}
        </Text>
        <Button
          containerStyle={WIDE}
          title={loading ? 'Loading the channels' : 'Load the channel list again'}
          loading={loading}
          onPress={() => void reload()}
        />
      </View>
    </SettingsPage>
  );
}
