import { StyleSheet, View } from 'react-native';
import { storage } from '@/accounts/stores';
import { keepText } from '@/settings/keep';
import { useLayout } from '@/theme/layout';
import { isTvModern } from '@/theme/tvLook';
import { TabPager } from '@/ui/tabPager';
import { TvPageTitle } from '@/ui/tvPageFrame';
import { DownloadedSongs } from './downloadedSongs';
import { MusicHome } from './musicHome';
import { MusicPage } from './musicPage';
import { type MusicKind, TABS } from './tabs';

/** A library of music or audiobooks: its home and its lists, side by side. It opens where it was left. */
export function MusicBrowser({ libraryId, kind = 'music' }: { libraryId: string; kind?: MusicKind }) {
  const { gutter } = useLayout();
  const tabs = TABS[kind];
  const key = `music.tab.${libraryId}`;
  const left = tabs.findIndex((tab) => tab.key === storage.getString(key));
  return (
    <View style={styles.fill}>
      {isTvModern && (
        <View style={{ paddingHorizontal: gutter }}>
          <TvPageTitle title={kind === 'books' ? 'Audiobooks' : 'Music'} />
        </View>
      )}
      <TabPager
        tabs={tabs}
        initialIndex={Math.max(0, left)}
        onIndexChange={(index) => keepText(key, tabs[index]?.key ?? 'home')}
        renderPage={(_, index) => {
          const tab = tabs[index]?.key ?? 'home';
          if (tab === 'home') return <MusicHome libraryId={libraryId} />;
          if (tab === 'downloaded') return <DownloadedSongs />;
          return <MusicPage libraryId={libraryId} tab={tab} />;
        }}
      />
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
