import { type ReactNode, useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated, { useAnimatedScrollHandler, useSharedValue } from 'react-native-reanimated';
import { BillboardRows } from '@/browse/billboard';
import { useTabBottomPadding } from '@/browse/tabBar';
import { OfflineBanner } from '@/navigation/offlineBanner';
import type { HomeSectionEntry } from '@/registry/homeSections';
import { useLayout } from '@/theme/layout';
import { tvPageEndPadding } from '@/theme/tv';
import { useGlide } from '@/tvfocus/glide';
import { TV_RAIL_INSET, useTvFullBleed } from '@/tvfocus/page';
import { TvRowScroll, tvDrivenScroll, useSuccession } from '@/tvfocus/scroll';
import { mountedCut, rowsToMount } from '@/tvfocus/shelfRules';
import { Billboard } from './billboardView';
import { HomeHero } from './homeHero';
import { TvRows } from './tvRows';

const TV_FIRST_ROWS = 2;
const TV_ROW_TICK_MS = 1500;
/** A row is mounted only while the remote has rested for this long. */
const TV_ROW_REST_MS = 2000;
const TV_FILL_DELAY_MS = 120;

/** The billboard, and below it rows that move with the focus alone. */
export function TvHome({ sections }: { sections: readonly HomeSectionEntry[] }) {
  useTvFullBleed();
  const scrollY = useSharedValue(0);
  const [rows] = useState(() => new TvRows(scrollY));
  // With `ref={rows.column}` React Compiler takes all of `rows` for a ref, which mustn't be handed on.
  const { column, scrollView } = rows;
  const shown = useMountedRows(sections, rows);
  const bottom = useEndPadding(rows);
  const glide = useGlide('y');
  useSuccession(rows);
  useEffect(() => rows.set({ glide }));
  const onScroll = useAnimatedScrollHandler((event) => scrollY.set(event.contentOffset.y));
  return (
    <View style={styles.fill}>
      <Billboard />
      <BillboardRows value={true}>
        <TvRowScroll value={rows}>
          <Animated.ScrollView
            ref={scrollView}
            {...tvDrivenScroll}
            style={styles.fill}
            showsVerticalScrollIndicator={false}
            scrollEventThrottle={16}
            onScroll={onScroll}
            onLayout={({ nativeEvent }) => {
              rows.set({ viewport: nativeEvent.layout.height });
              rows.onChange();
            }}
            contentContainerStyle={{ paddingBottom: bottom }}
          >
            <View
              ref={column}
              style={{ paddingLeft: TV_RAIL_INSET }}
              onLayout={({ nativeEvent }) => {
                rows.set({ height: nativeEvent.layout.height });
                rows.onChange();
                rows.measureSoon();
              }}
            >
              <HomeHero />
              <Shown rows={rows}>
                <OfflineBanner entries />
              </Shown>
              {shown.map(({ id, component: Section }) => (
                <Shown key={id} rows={rows}>
                  <Section />
                </Shown>
              ))}
            </View>
          </Animated.ScrollView>
        </TvRowScroll>
      </BillboardRows>
    </View>
  );
}

/** The page scrolls to whatever has the focus, also where that is no row. */
function Shown({ rows, children }: { rows: TvRows; children: ReactNode }) {
  const view = useRef<View>(null);
  const show = () => {
    if (view.current) rows.show(view.current);
  };
  return (
    <View ref={view} onFocus={show}>
      {children}
    </View>
  );
}

/** Mounts the rows a few at a time, so that the first frames and presses stay smooth. A mounted row stays. */
function useMountedRows(sections: readonly HomeSectionEntry[], rows: TvRows): readonly HomeSectionEntry[] {
  const [mounted, setMounted] = useState<ReadonlySet<string>>(
    () => new Set(sections.slice(0, TV_FIRST_ROWS).map(({ id }) => id)),
  );
  const cut = mountedCut(
    sections.map(({ id }) => id),
    mounted,
    TV_FIRST_ROWS,
  );
  useEffect(() => {
    const total = sections.length;
    const mount = (count: number) => {
      if (count <= cut) return;
      setMounted((before) => new Set([...before, ...sections.slice(0, count).map(({ id }) => id)]));
    };
    const fill = () =>
      mount(
        rowsToMount({
          mounted: cut,
          total,
          contentHeight: rows.height,
          rowTop: rows.target,
          listHeight: rows.viewport,
        }),
      );
    rows.set({ onChange: fill });
    const soon = setTimeout(fill, TV_FILL_DELAY_MS);
    const tick = setInterval(() => {
      if (Date.now() - rows.lastMove >= TV_ROW_REST_MS) mount(Math.min(cut + 1, total));
    }, TV_ROW_TICK_MS);
    return () => {
      clearTimeout(soon);
      clearInterval(tick);
    };
  }, [sections, cut, rows]);
  return sections.slice(0, cut);
}

/** So much room below the rows that the last one can stand at the top. */
function useEndPadding(rows: TvRows): number {
  const { height } = useLayout();
  const [end, setEnd] = useState<{ viewport: number; height: number; lastTop: number } | null>(null);
  useEffect(() => {
    const onMeasured = (lastTop: number) => {
      const next = { viewport: rows.viewport, height: rows.height, lastTop };
      setEnd((known) =>
        known?.lastTop === lastTop && known.height === next.height && known.viewport === next.viewport
          ? known
          : next,
      );
    };
    rows.set({ onMeasured });
  }, [rows]);
  const padding = end ? tvPageEndPadding(end.viewport, end.height, end.lastTop) : height / 2;
  return Math.max(useTabBottomPadding(), padding);
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
