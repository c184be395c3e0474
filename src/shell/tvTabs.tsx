import { usePathname, useSegments } from 'expo-router';
import { TabList, TabSlot, Tabs, TabTrigger } from 'expo-router/ui';
import { type ComponentProps, memo, type RefObject, useEffect, useRef, useState } from 'react';
import { StyleSheet, type View } from 'react-native';
import { Screen } from 'react-native-screens';
import { clearImageMemory } from '@/platform/imageCache';
import { FloatingMiniPlayer } from '@/player/miniPlayer';
import { tvMenu } from '@/registry/faces';
import { useShown } from '@/registry/shown';
import { useLite } from '@/settings/lite';
import { useLayout } from '@/theme/layout';
import { isTvModern } from '@/theme/tvLook';
import { noteRemoteKey, setContentGuide, tvPages } from '@/tvfocus/engine';
import { tvKeyFromEvent } from '@/tvfocus/keys';
import { TvFocusGuide } from '@/tvfocus/page';
import { useTvRemote } from '@/tvfocus/remote';
import { SideMenu } from './sideMenu';
import { classicMenu } from './sideMenuClassic';
import { TabLinks } from './tabLinks';

export function TvTabsLayout() {
  const content = useRef<View>(null);
  const { shown: destinations, late } = useShown(tvMenu);
  useTvRemote(true, (event) => {
    const pressed = tvKeyFromEvent(event);
    if (pressed) noteRemoteKey(pressed.key);
  });
  return (
    <TabLinks>
      {late}
      <Tabs style={styles.fill}>
        <TvContent content={content} />
        <FloatingMiniPlayer />
        <SideMenu content={content} destinations={destinations} />
        <TabList style={styles.none}>
          {destinations
            .filter(({ path }) => !path)
            .map(({ group, href }) => (
              <TabTrigger key={group} name={group} href={href} />
            ))}
        </TabList>
      </Tabs>
    </TabLinks>
  );
}

/** The picture of a title, whoever holds it, reaches up to the screen's edge. */
const TITLE_PAGE = /\/(item|film|show|entry)\//;

/** Under a player the page stays where it is: back on it, the focus would otherwise scroll it. */
function useReachesUp(pathname: string): boolean {
  const segments: string[] = useSegments();
  const reachesUp = pathname === '/' || TITLE_PAGE.test(pathname);
  const [held, setHeld] = useState(reachesUp);
  if (segments[0] !== '(tabs)') return held;
  if (held !== reachesUp) setHeld(reachesUp);
  return reachesUp;
}

/** The pages beside the menu. Visited tabs stay mounted, one of them shows. */
function TvContent({ content }: { content: RefObject<View | null> }) {
  const pathname = usePathname();
  const { safe } = useLayout();
  const [page, setPage] = useState<View | null>(null);
  useEffect(() => {
    const follow = () => setPage(tvPages.active()?.guide.current ?? null);
    setContentGuide(content.current);
    follow();
    const stop = tvPages.subscribe(follow);
    return () => {
      stop();
      setContentGuide(null);
    };
  }, [content]);

  const lite = useLite();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step leaves pictures behind
  useEffect(() => {
    if (lite) clearImageMemory();
  }, [lite, pathname]);

  const isFullHeight = useReachesUp(pathname);
  return (
    <TvFocusGuide
      ref={content}
      autoFocus
      destinations={[page]}
      style={[
        styles.fill,
        { paddingTop: isFullHeight ? 0 : safe.y, paddingLeft: isTvModern ? 0 : classicMenu.railWidth },
      ]}
    >
      <TabSlot detachInactiveScreens renderFn={renderTab} />
    </TvFocusGuide>
  );
}

type RenderTab = NonNullable<ComponentProps<typeof TabSlot>['renderFn']>;
type TabProps = { descriptor: Parameters<RenderTab>[0]; isFocused: boolean };

const renderTab: RenderTab = (descriptor, { isFocused }) => (
  <Tab key={descriptor.route.key} descriptor={descriptor} isFocused={isFocused} />
);

function Tab({ descriptor, isFocused: shown }: TabProps) {
  const lite = useLite();
  const [visited, setVisited] = useState(false);
  if (shown && !visited) setVisited(true);
  if (!shown && (lite || !visited)) return null;
  return (
    <Screen
      enabled
      activityState={shown ? 2 : 0}
      style={[StyleSheet.absoluteFill, { zIndex: shown ? 1 : -1 }]}
    >
      <TabScreen descriptor={descriptor} shown={shown} />
    </Screen>
  );
}

/** A tab out of sight stays as it is. One in sight can't: its pages change, its route remains the same object. */
const TabScreen = memo(
  ({ descriptor }: { descriptor: TabProps['descriptor']; shown: boolean }) => descriptor.render(),
  (before, after) => !after.shown && before.descriptor.route === after.descriptor.route,
);

const styles = StyleSheet.create({ fill: { flex: 1 }, none: { display: 'none' } });
