import { type ReactNode, useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSharedValue, withTiming } from 'react-native-reanimated';
import { PagedView, type PagedViewHandle } from '@/platform/pagedView';
import { easing } from '@/theme/easing';
import { isTV } from '@/theme/flags';
import { motion } from '@/theme/tokens';
import { createPagerLock, PagerLockContext } from './pagerLock';
import { TabStrip } from './tabStrip';

/** `key` is the page's identity. */
export type PagerTab = { key: string; title: string };

export type TabPagerProps = {
  tabs: readonly PagerTab[];
  renderPage: (tab: PagerTab, index: number) => ReactNode;
  initialIndex?: number;
  onIndexChange?: (index: number) => void;
  /** Jumps to a tab from outside; each jump has a new `seq`. */
  select?: { seq: number; index: number };
};

/** Pages side by side: swiped or chosen by their titles. A page is built at its first visit and then kept. */
function NativeTabPager({ tabs, renderPage, initialIndex = 0, onIndexChange, select }: TabPagerProps) {
  const [index, setIndex] = useState(initialIndex);
  const [visited, setVisited] = useState<ReadonlySet<number>>(() => new Set([initialIndex]));
  const [swiping, setSwiping] = useState(true);
  const [lock] = useState(createPagerLock);
  const position = useSharedValue(initialIndex);
  const pages = useRef<PagedViewHandle>(null);

  useEffect(() => lock.attach(setSwiping), [lock]);
  const jump = select?.seq;
  const target = select && select.index >= 0 && select.index < tabs.length ? select.index : null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request is answered once, whatever changes later
  useEffect(() => {
    if (target !== null) pages.current?.setPageWithoutAnimation(target);
  }, [jump]);

  const selected = (page: number) => {
    setIndex(page);
    if (!visited.has(page)) setVisited(new Set([...visited, page]));
    onIndexChange?.(page);
  };
  return (
    <View style={styles.fill}>
      <TabStrip
        tabs={tabs}
        index={Math.min(index, tabs.length - 1)}
        position={position}
        onPress={(page) => pages.current?.setPage(page)}
      />
      <PagerLockContext value={lock}>
        <PagedView
          ref={pages}
          initialPage={initialIndex}
          scrollEnabled={swiping}
          position={position}
          onPageSelected={(at) => selected(at.position)}
          style={styles.fill}
        >
          {tabs.map((tab, page) => (
            <View key={tab.key} collapsable={false} style={styles.fill}>
              {visited.has(page) && renderPage(tab, page)}
            </View>
          ))}
        </PagedView>
      </PagerLockContext>
    </View>
  );
}

const SLIDE = { duration: motion.duration.base, easing: easing.standard };

/** Only the current page is there; a press on a title changes it. */
function TvTabPager({ tabs, renderPage, initialIndex = 0, onIndexChange, select }: TabPagerProps) {
  const [chosen, setChosen] = useState(initialIndex);
  const [seq, setSeq] = useState(select?.seq);
  if (select && select.seq !== seq) {
    setSeq(select.seq);
    if (select.index >= 0 && select.index < tabs.length) setChosen(select.index);
  }
  // The list of tabs may have become shorter.
  const index = Math.min(chosen, tabs.length - 1);
  const position = useSharedValue(index);
  useEffect(() => {
    position.set(withTiming(index, SLIDE));
  }, [index, position]);

  const press = (next: number) => {
    if (next === index) return;
    setChosen(next);
    onIndexChange?.(next);
  };
  const tab = tabs[index];
  if (!tab) return null;
  return (
    <View style={styles.fill}>
      <TabStrip tabs={tabs} index={index} position={position} onPress={press} />
      <View key={tab.key} style={styles.fill}>
        {renderPage(tab, index)}
      </View>
    </View>
  );
}

export const TabPager = isTV ? TvTabPager : NativeTabPager;

const styles = StyleSheet.create({ fill: { flex: 1 } });
