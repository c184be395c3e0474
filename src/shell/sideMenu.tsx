import type { Href } from 'expo-router';
import { useTabTrigger } from 'expo-router/ui';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { StyleSheet, type View } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { goTo } from '@/navigation/goTo';
import { useOpenPage } from '@/navigation/groups';
import { firstPageOf } from '@/navigation/tabs';
import { activePlayback, openFullPlayer } from '@/playback/player';
import { usePlayerStore } from '@/playback/store';
import type { MenuDestination } from '@/registry/faces';
import { isTvModern } from '@/theme/tvLook';
import { TvFocusGuide } from '@/tvfocus/page';
import { nowPlayingFocus } from './nowPlayingFocus';
import { classicMenu } from './sideMenuClassic';
import { modernMenu } from './sideMenuModern';
import { type Menu, useMenu } from './useMenu';

const { railWidth, menuWidth, Backdrop, Entries, MenuEntry, NowPlayingEntry } = isTvModern
  ? modernMenu
  : classicMenu;
const SLIDE = menuWidth - railWidth;

/** The TV's menu: a rail of icons that widens while it has the focus. */
export function SideMenu({
  content,
  destinations,
}: {
  content: RefObject<View | null>;
  destinations: readonly MenuDestination[];
}) {
  const menu = useMenu(content);
  const { progress, wide } = menu;
  const [current, setCurrent] = useState<View | null>(null);
  const openPage = useOpenPage(destinations.flatMap(({ path }) => path ?? []));

  // The visible part widens while the icons stay where they are.
  const panel = useAnimatedStyle(() => ({ transform: [{ translateX: (progress.get() - 1) * SLIDE }] }));
  const inner = useAnimatedStyle(() => ({ transform: [{ translateX: (1 - progress.get()) * SLIDE }] }));

  const item = (destination: MenuDestination) => (
    <MenuItem
      key={destination.path ?? destination.group}
      destination={destination}
      menu={menu}
      isCurrent={destination.path === openPage}
      onSelected={setCurrent}
    />
  );
  return (
    <TvFocusGuide destinations={[current]} role="menu" aria-label="Menu" style={styles.rail}>
      <Backdrop progress={progress} open={wide} />
      <Animated.View style={[styles.panel, panel]}>
        <Animated.View style={[styles.inner, { width: wide ? menuWidth : railWidth }, inner]}>
          <Entries bottom={destinations.filter(({ bottom }) => bottom).map(item)}>
            <NowPlayingItem menu={menu} />
            {destinations.filter(({ bottom }) => !bottom).map(item)}
          </Entries>
        </Animated.View>
      </Animated.View>
    </TvFocusGuide>
  );
}

function MenuItem({
  destination,
  menu,
  isCurrent,
  onSelected,
}: {
  destination: MenuDestination;
  menu: Menu;
  /** For a tab: whether the shown page belongs to it, if it is the tab in front. */
  isCurrent: boolean;
  onSelected: (view: View | null) => void;
}) {
  const { group, href, path, label, icon } = destination;
  const view = useRef<View>(null);
  const [focused, setFocused] = useState(false);
  const { trigger } = useTabTrigger({ name: group });
  const tab = trigger?.type === 'internal' ? trigger : null;
  const selected = isCurrent && (!!path || !!tab?.isFocused);
  useEffect(() => {
    if (selected) onSelected(view.current);
  }, [selected, onSelected]);

  return (
    <MenuEntry
      press={{
        ref: view,
        role: 'menuitem',
        'aria-label': label,
        'aria-selected': selected,
        onPress() {
          goTo(path ? href : (`/(tabs)/${group}/${firstPageOf(group)}` as Href));
          menu.doneSoon();
        },
        onFocus() {
          setFocused(true);
          menu.onFocus();
        },
        onBlur() {
          setFocused(false);
          menu.onBlur();
        },
      }}
      label={label}
      icon={icon}
      open={menu.wide}
      selected={selected}
      focused={focused}
      progress={menu.progress}
    />
  );
}

/** What plays, while it is music or an audiobook. */
function NowPlayingItem({ menu }: { menu: Menu }) {
  const item = usePlayerStore(({ now }) => (now?.kind === 'audio' ? now.item : null));
  const playing = usePlayerStore((state) => state.playing);
  const [part, setPart] = useState<typeof nowPlayingFocus.part>(null);
  const isThere = item !== null;
  useEffect(() => {
    if (isThere) return;
    nowPlayingFocus.part = null;
    setPart(null);
  }, [isThere]);
  const focus = (to: typeof part) => {
    nowPlayingFocus.part = to;
    setPart(to);
    if (to) menu.onFocus();
    else menu.onBlur();
  };
  if (!item) return null;
  return (
    <NowPlayingEntry
      item={item}
      playing={playing}
      open={menu.wide}
      cover={part === 'cover'}
      toggle={part === 'toggle'}
      progress={menu.progress}
      coverPress={{
        role: 'menuitem',
        'aria-label': `Now playing: ${item.Name ?? ''}. Opens the player`,
        onPress: openFullPlayer,
        onFocus: () => focus('cover'),
        onBlur: () => focus(null),
      }}
      togglePress={{
        ref(view) {
          nowPlayingFocus.toggle = view;
        },
        role: 'button',
        'aria-label': playing ? 'Pause' : 'Play',
        onPress: activePlayback.togglePlay,
        onFocus() {
          nowPlayingFocus.toggleAt = performance.now();
          focus('toggle');
        },
        onBlur: () => focus(null),
      }}
    />
  );
}

const styles = StyleSheet.create({
  rail: {
    position: 'absolute',
    left: 0,
    top: 0,
    bottom: 0,
    width: railWidth,
    zIndex: 2,
    overflow: 'visible',
  },
  panel: { position: 'absolute', left: 0, top: 0, bottom: 0, width: menuWidth, overflow: 'hidden' },
  inner: { height: '100%' },
});
