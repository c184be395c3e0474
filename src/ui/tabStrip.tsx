import { useEffect, useRef, useState } from 'react';
import { ScrollView, View } from 'react-native';
import Animated, {
  interpolate,
  interpolateColor,
  type SharedValue,
  useAnimatedStyle,
} from 'react-native-reanimated';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { sizes, type } from '@/theme/tokens';
import { tv } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvButtonRow } from '@/tvfocus/page';
import type { PagerTab } from './tabPager';
import { Touchable } from './touchable';
import { TvTab } from './tvButtons';
import { TvToolbarRow } from './tvPageFrame';

export type TabStripProps = {
  tabs: readonly PagerTab[];
  index: number;
  /** Where the pages stand, between two tabs while they move. */
  position: SharedValue<number>;
  onPress: (index: number) => void;
};

type Box = { x: number; width: number };

/** Between a word and the ring of a TV's focus. */
const RING_ROOM = isTV ? scaled(6) : 0;

function ClassicTabStrip({ tabs, index, position, onPress }: TabStripProps) {
  const styles = useStyles(makeStyles);
  const { gutter } = useLayout();
  const [measured, setMeasured] = useState<readonly (Box | undefined)[]>([]);
  const boxes = tabs.flatMap((_, tab) => measured[tab] ?? []);
  const [chosen, setChosen] = useState<View | null>(null);

  const scroller = useRef<ScrollView>(null);
  const x = measured[index]?.x;
  useEffect(() => {
    if (x !== undefined) scroller.current?.scrollTo({ x: Math.max(0, x - 2 * gutter), animated: true });
  }, [x, gutter]);

  return (
    <TvButtonRow
      accessibilityRole="tablist"
      destinations={chosen ? [chosen] : undefined}
      style={styles.strip}
    >
      <ScrollView
        ref={scroller}
        horizontal
        showsHorizontalScrollIndicator={false}
        contentContainerStyle={[styles.row, { paddingHorizontal: gutter }]}
      >
        {tabs.map((tab, at) => (
          <Touchable
            key={tab.key}
            ref={isTV && at === index ? setChosen : undefined}
            radius={6}
            firstFocus={at === index}
            accessibilityRole="tab"
            accessibilityLabel={tab.title}
            accessibilityState={{ selected: at === index }}
            onPress={() => onPress(at)}
            onLayout={({ nativeEvent: { layout } }) =>
              setMeasured((old) =>
                Object.assign([...old], {
                  [at]: { x: layout.x + RING_ROOM, width: layout.width - 2 * RING_ROOM },
                }),
              )
            }
            containerStyle={styles.ringed}
            style={styles.tab}
          >
            <TabLabel title={tab.title} at={at} position={position} />
          </Touchable>
        ))}
        {tabs.length > 1 && boxes.length === tabs.length && <Indicator boxes={boxes} position={position} />}
      </ScrollView>
    </TvButtonRow>
  );
}

function TabLabel({ title, at, position }: { title: string; at: number; position: SharedValue<number> }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const color = useAnimatedStyle(() => ({
    color: interpolateColor(Math.min(1, Math.abs(position.get() - at)), [0, 1], [c.text, c.text2]),
  }));
  return (
    <Animated.Text numberOfLines={1} style={[styles.label, color]}>
      {title}
    </Animated.Text>
  );
}

function Indicator({ boxes, position }: { boxes: Box[]; position: SharedValue<number> }) {
  const styles = useStyles(makeStyles);
  const tabs = boxes.map((_, at) => at);
  const xs = boxes.map((box) => box.x);
  const widths = boxes.map((box) => box.width);
  const under = useAnimatedStyle(() => ({
    width: interpolate(position.get(), tabs, widths, 'clamp'),
    transform: [{ translateX: interpolate(position.get(), tabs, xs, 'clamp') }],
  }));
  return <Animated.View style={[styles.indicator, under]} />;
}

function ModernTabStrip({ tabs, index, onPress }: TabStripProps) {
  const { gutter } = useLayout();
  const [chosen, setChosen] = useState<View | null>(null);
  return (
    <View accessibilityRole="tablist" style={{ paddingHorizontal: gutter }}>
      <TvToolbarRow inset={gutter} tabs chosen={chosen}>
        {tabs.map((tab, at) => (
          <TvTab
            key={tab.key}
            ref={at === index ? setChosen : undefined}
            label={tab.title}
            selected={at === index}
            firstFocus={at === index}
            onPress={() => onPress(at)}
          />
        ))}
      </TvToolbarRow>
    </View>
  );
}

export const TabStrip = isTvModern ? ModernTabStrip : ClassicTabStrip;

const makeStyles = createStyles(({ c }) => ({
  strip: { borderBottomWidth: sizes.hairline, borderBottomColor: c.separator },
  row: {
    gap: scaled(sizes.pagerGap),
    // Room for the focus ring, which a scroll view would cut.
    paddingVertical: isTV ? tv.focusRingWidth + tv.focusRingGap + 2 : 0,
  },
  ringed: { marginHorizontal: -RING_ROOM },
  tab: {
    minHeight: scaled(sizes.pagerStripHeight),
    justifyContent: 'center',
    paddingHorizontal: RING_ROOM,
  },
  // On a phone the next one shows beside it.
  label: { ...font(type.subheadline), fontWeight: '600', maxWidth: scaled(280) },
  indicator: {
    position: 'absolute',
    left: 0,
    bottom: 0,
    height: sizes.pagerIndicator,
    borderRadius: sizes.pagerIndicator / 2,
    backgroundColor: c.accent,
  },
}));
