import { NativeTabs } from 'expo-router/unstable-native-tabs';
import type { PhoneTab } from '@/registry/faces';
import { useTheme } from '@/theme/theme';
import { type } from '@/theme/tokens';
import { tabBarMinimizeBehavior, useTabBarSettings } from '@/ui/appearance';
import { ANDROID_SYMBOLS } from '@/ui/icon';

/** The tabs with the system's own bar. */
export function TabBar({ tabs }: { tabs: PhoneTab[] }) {
  const { scheme, c } = useTheme();
  const minimizeBehavior = tabBarMinimizeBehavior(useTabBarSettings());
  return (
    <NativeTabs
      backBehavior="initialRoute"
      labelVisibilityMode="labeled"
      labelStyle={{
        default: { fontSize: type.caption1.fontSize, color: c.text2 },
        selected: { fontSize: type.caption1.fontSize, color: c.accent },
      }}
      iconColor={{ default: c.text2, selected: c.accent }}
      tintColor={c.accent}
      indicatorColor={c.accentSoft}
      rippleColor={c.accentSoft}
      backgroundColor={scheme === 'light' ? c.bgGrouped : c.surface}
      badgeBackgroundColor={c.accent}
      badgeTextColor={c.onAccent}
      minimizeBehavior={minimizeBehavior}
    >
      {tabs.map((tab) => (
        <NativeTabs.Trigger
          key={tab.group}
          name={tab.group}
          hidden={tab.hidden}
          role={tab.group === '(search)' ? 'search' : undefined}
        >
          <NativeTabs.Trigger.Label>{tab.label}</NativeTabs.Trigger.Label>
          <NativeTabs.Trigger.Icon md={ANDROID_SYMBOLS[tab.icon]} />
          <NativeTabs.Trigger.Badge hidden={!tab.badge}>{tab.badge ?? ''}</NativeTabs.Trigger.Badge>
        </NativeTabs.Trigger>
      ))}
    </NativeTabs>
  );
}
