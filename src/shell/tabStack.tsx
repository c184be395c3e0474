import { Stack, useIsFocused } from 'expo-router';
import { useState } from 'react';
import { OwnTab, type TabGroup } from '@/navigation/groups';
import { useStackOptions } from '@/navigation/screenOptions';
import { tvScreenLayout } from '@/tvfocus/page';

/** The pages of one tab. The system's tab bar mounts all tabs at once: each waits here for its first visit. */
function TabStack({ group }: { group: TabGroup }) {
  const focused = useIsFocused();
  const [visited, setVisited] = useState(focused);
  if (focused && !visited) setVisited(true);
  return visited && <Pages group={group} />;
}

function Pages({ group }: { group: TabGroup }) {
  return (
    <OwnTab value={group}>
      <Stack screenOptions={useStackOptions()} screenLayout={tvScreenLayout} />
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
