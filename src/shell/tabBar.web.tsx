import { TabList, TabSlot, Tabs, TabTrigger } from 'expo-router/ui';
import type { ComponentProps } from 'react';
import { StyleSheet, Text, View, type ViewStyle } from 'react-native';
import Animated from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { TAB_BAR_HEIGHT, TAB_LABEL_GROWTH } from '@/browse/tabBar';
import { Pressable } from '@/platform/tv';
import type { PhoneTab } from '@/registry/faces';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { motion, type } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { TabLinks } from './tabLinks';

/** The tabs with a bar like the one that Android draws. It stands below the pages, as the system's does. */
export function TabBar({ tabs }: { tabs: PhoneTab[] }) {
  const styles = useStyles(makeStyles);
  const { bottom } = useSafeAreaInsets();
  return (
    <TabLinks>
      <Tabs style={styles.fill}>
        <TabSlot renderFn={renderPage} />
        <View role="tablist" style={[styles.bar, { paddingBottom: bottom }]}>
          {tabs
            .filter(({ hidden }) => !hidden)
            .map((tab) => (
              <TabTrigger key={tab.group} name={tab.group} asChild>
                <BarItem tab={tab} />
              </TabTrigger>
            ))}
        </View>
        <TabList style={styles.none}>
          {tabs.map(({ group, href }) => (
            <TabTrigger key={group} name={group} href={href} />
          ))}
        </TabList>
      </Tabs>
    </TabLinks>
  );
}

/** As on a device, a page out of sight keeps its size: without one all its lists would be laid out anew. */
const outOfSight = { contentVisibility: 'hidden', zIndex: -1 } as ViewStyle;

const renderPage: ComponentProps<typeof TabSlot>['renderFn'] = (descriptor, { isFocused, loaded }) =>
  isFocused || loaded ? (
    <View key={descriptor.route.key} style={[StyleSheet.absoluteFill, !isFocused && outOfSight]}>
      {descriptor.render()}
    </View>
  ) : null;

/** `isFocused` and the press come from the trigger around it. */
function BarItem({ tab, isFocused = false, ...press }: { tab: PhoneTab; isFocused?: boolean }) {
  const styles = useStyles(makeStyles);
  const { c } = useTheme();
  const color = isFocused ? c.accent : c.text2;
  return (
    <Pressable {...press} role="tab" aria-selected={isFocused} aria-label={tab.label} style={styles.item}>
      {({ pressed }) => (
        <>
          <View style={styles.glyph}>
            <Animated.View
              style={[styles.indicator, !isFocused && (pressed ? styles.pressed : styles.indicatorOff)]}
            />
            <Icon name={(isFocused && tab.selectedIcon) || tab.icon} size={24} color={color} />
            {tab.badge && (
              <View style={styles.badge}>
                <Text allowFontScaling={false} style={styles.badgeText}>
                  {tab.badge}
                </Text>
              </View>
            )}
          </View>
          <Text numberOfLines={1} maxFontSizeMultiplier={TAB_LABEL_GROWTH} style={[styles.label, { color }]}>
            {tab.label}
          </Text>
        </>
      )}
    </Pressable>
  );
}

const makeStyles = createStyles(({ scheme, c }) => ({
  fill: { flex: 1 },
  none: { display: 'none' },
  bar: {
    flexDirection: 'row',
    justifyContent: 'center',
    backgroundColor: scheme === 'light' ? c.bgGrouped : c.surface,
  },
  item: {
    flex: 1,
    maxWidth: 168,
    height: TAB_BAR_HEIGHT,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    textDecorationLine: 'none',
  },
  glyph: { width: 64, height: 32, alignItems: 'center', justifyContent: 'center' },
  indicator: {
    ...StyleSheet.absoluteFill,
    borderRadius: 16,
    backgroundColor: c.accentSoft,
    opacity: 1,
    transform: [{ scaleX: 1 }],
    transitionProperty: ['opacity', 'transform'],
    transitionDuration: motion.duration.base,
    transitionTimingFunction: 'ease-out',
  },
  indicatorOff: { opacity: 0, transform: [{ scaleX: 0.4 }] },
  pressed: { opacity: 0.5 },
  label: { ...type.caption1, fontWeight: '500' },
  badge: {
    position: 'absolute',
    left: 34,
    top: 0,
    minWidth: 16,
    height: 16,
    paddingHorizontal: 4,
    borderRadius: 8,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: c.accent,
  },
  badgeText: { fontSize: 11, lineHeight: 14, fontWeight: '600', color: c.onAccent },
}));
