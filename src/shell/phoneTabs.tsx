import { StyleSheet, View } from 'react-native';
import { TabBar } from './tabBar';
import { usePhoneTabs } from './tabList';

export function PhoneTabsLayout() {
  return (
    <View style={styles.fill}>
      <TabBar tabs={usePhoneTabs()} />
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
