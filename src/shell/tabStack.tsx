import { Stack, useIsFocused } from 'expo-router';
import { useState } from 'react';
import { OwnTab } from '@/navigation/groups';
import { useStackOptions } from '@/navigation/screenOptions';
import type { TabGroup } from '@/navigation/tabs';
import { tvScreenLayout } from '@/tvfocus/page';
import { PageBoundary } from '@/ui/pageBoundary';

/** The pages of one tab. The system's tab bar mounts all tabs at once: each waits here for its first visit. */
function TabStack({ group }: { group: TabGroup }) {
  const focused = useIsFocused();
  const [visited, setVisited] = useState(focused);
  if (focused && !visited) setVisited(true);
  return visited && <Pages group={group} />;
}

/** What goes wrong on a page leaves the others and the tabs as they are. */
function pageLayout(props: Parameters<NonNullable<typeof tvScreenLayout>>[0]) {
  const page = <PageBoundary>{props.children}</PageBoundary>;
  return tvScreenLayout ? tvScreenLayout({ ...props, children: page }) : page;
}

function Pages({ group }: { group: TabGroup }) {
  return (
    <OwnTab value={group}>
      <Stack screenOptions={useStackOptions()} screenLayout={pageLayout} />
    </OwnTab>
  );
}

export const HomeLayout = () => <TabStack group="(home)" />;
export const LibraryLayout = () => <TabStack group="(library)" />;
export const MusicLayout = () => <TabStack group="(music)" />;
export const DownloadsLayout = () => <TabStack group="(saved)" />;
export const SearchLayout = () => <TabStack group="(search)" />;
export const ExtLayout = () => <TabStack group="(ext)" />;
export const LiveLayout = () => <TabStack group="(live)" />;
