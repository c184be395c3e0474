import { router } from 'expo-router';
import { Text } from 'react-native';
import { useOfflineEntries } from '@/navigation/offlineMode';
import { useStyles } from '@/theme/theme';
import { openTogetherSheet } from '@/together/store';
import { Button } from '@/ui/button';
import { makeFormStyles, WIDE } from './formPage';

/** The ways to what works without any server. */
export function WithoutServer() {
  const styles = useStyles(makeFormStyles);
  const { downloads, joinNearby, count } = useOfflineEntries();
  if (!downloads && !joinNearby) return null;
  return (
    <>
      <Text style={styles.note}>No server here?</Text>
      {downloads && (
        <Button
          containerStyle={WIDE}
          title={`Downloads · ${count}`}
          icon="arrow.down.circle"
          variant="tonal"
          onPress={() => router.push('/offline')}
        />
      )}
      {joinNearby && (
        <Button
          containerStyle={WIDE}
          title="Join a nearby session"
          icon="antenna.radiowaves.left.and.right"
          variant="tonal"
          onPress={() => openTogetherSheet('join')}
        />
      )}
    </>
  );
}
