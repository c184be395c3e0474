import { StyleSheet, View } from 'react-native';
import { TAB_BAR_HEIGHT } from '@/browse/tabBar';
import { FloatingMiniPlayer } from '@/player/miniPlayer';
import { tabBars, useEntries } from '@/registry/faces';
import { TabBar } from './tabBar';
import { usePhoneTabs } from './tabList';

export function PhoneTabsLayout() {
  const { tabs, late } = usePhoneTabs();
  return (
    <View style={styles.fill}>
      {late}
      <TabBar tabs={tabs} />
      <FloatingMiniPlayer above={TAB_BAR_HEIGHT} />
      {useEntries(tabBars).map(({ id, component: Bar }) => (
        <Bar key={id} />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
