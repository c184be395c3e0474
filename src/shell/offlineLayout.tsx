import { Stack } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { useStackOptions } from '@/navigation/screenOptions';
import { FloatingMiniPlayer } from '@/player/miniPlayer';

/** The pages that need no account: what plays from the device stays in reach there. */
export function OfflineLayout() {
  return (
    <View style={styles.fill}>
      <Stack screenOptions={useStackOptions()} />
      <FloatingMiniPlayer />
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
