import { NativeTabs } from 'expo-router/unstable-native-tabs';
import { PixelRatio } from 'react-native';
import { TAB_LABEL_GROWTH } from '@/browse/tabBar';
import type { PhoneTab } from '@/registry/faces';
import { useTheme } from '@/theme/theme';
import { type } from '@/theme/tokens';
import { tabBarMinimizeBehavior, useTabBarSettings } from '@/ui/appearance';
import { type IconName, iconPicture } from '@/ui/icon';

const pictures = new Map<IconName, ReturnType<typeof iconPicture>>();

/** The bar takes a new promise for a new picture, so each icon has one. */
const ICONS = {
  getImageSource(name: IconName, size: number) {
    const picture = pictures.get(name) ?? iconPicture(name, size, 'white');
    pictures.set(name, picture);
    return picture;
  },
};

/** The bar enlarges its labels itself, without an end to it. */
const labelSize = () => {
  const letters = PixelRatio.getFontScale();
  return (type.caption1.fontSize * Math.min(letters, TAB_LABEL_GROWTH)) / letters;
};

const { Trigger } = NativeTabs;
const icon = (name: IconName) => <Trigger.VectorIcon family={ICONS} name={name} />;

/** The tabs with the system's own bar. */
export function TabBar({ tabs }: { tabs: PhoneTab[] }) {
  const { scheme, c } = useTheme();
  const minimizeBehavior = tabBarMinimizeBehavior(useTabBarSettings());
  return (
    <NativeTabs
      backBehavior="initialRoute"
      labelVisibilityMode="labeled"
      labelStyle={{
        default: { fontSize: labelSize(), color: c.text2 },
        selected: { fontSize: labelSize(), color: c.accent },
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
        <Trigger
          key={tab.group}
          name={tab.group}
          hidden={tab.hidden}
          role={tab.group === '(search)' ? 'search' : undefined}
        >
          <Trigger.Label>{tab.label}</Trigger.Label>
          <Trigger.Icon src={{ default: icon(tab.icon), selected: icon(tab.selectedIcon ?? tab.icon) }} />
          <Trigger.Badge hidden={!tab.badge}>{tab.badge ?? ''}</Trigger.Badge>
        </Trigger>
      ))}
    </NativeTabs>
  );
}
