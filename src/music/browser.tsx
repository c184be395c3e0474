import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { storage } from '@/accounts/stores';
import { keepText } from '@/settings/keep';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvFocusGuide } from '@/tvfocus/page';
import { TabPager } from '@/ui/tabPager';
import { TvPageTitle } from '@/ui/tvPageFrame';
import { DownloadedSongs } from './downloadedSongs';
import { MusicHome } from './musicHome';
import { MusicPage } from './musicPage';
import { type MusicKind, type MusicTab, TABS } from './tabs';

type MusicBrowserProps = {
  libraryId: string;
  kind?: MusicKind;
  /** On a TV, what changes to another library. */
  picker?: ReactNode;
};

/** A library of music or audiobooks: its home and its lists, side by side. It opens where it was left. */
export function MusicBrowser({ libraryId, kind = 'music', picker }: MusicBrowserProps) {
  const { gutter } = useLayout();
  const [isInPage, setInPage] = useState(false);
  const pageFocus = isTV && { onFocus: () => setInPage(true), onBlur: () => setInPage(false) };
  const tabs = TABS[kind];
  const key = `music.tab.${libraryId}`;
  const left = tabs.findIndex((tab) => tab.key === storage.getString(key));
  return (
    <View style={styles.fill}>
      <View style={[styles.top, { paddingHorizontal: gutter }]}>
        {isTvModern && <TvPageTitle title={kind === 'books' ? 'Audiobooks' : 'Music'} />}
        {picker}
      </View>
      {/* Up from a page leads to the tabs, also where what stands above them is nearer. */}
      <TvFocusGuide trapUp={isInPage} style={styles.fill}>
        <TabPager
          tabs={tabs}
          initialIndex={Math.max(0, left)}
          onIndexChange={(index) => keepText(key, tabs[index]?.key ?? 'home')}
          renderPage={(_, index) => (
            <View style={styles.fill} {...pageFocus}>
              <Page libraryId={libraryId} tab={tabs[index]?.key ?? 'home'} />
            </View>
          )}
        />
      </TvFocusGuide>
    </View>
  );
}

function Page({ libraryId, tab }: { libraryId: string; tab: MusicTab['key'] }) {
  if (tab === 'home') return <MusicHome libraryId={libraryId} />;
  if (tab === 'downloaded') return <DownloadedSongs />;
  return <MusicPage libraryId={libraryId} tab={tab} />;
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  top: { flexDirection: 'row', alignItems: 'center', gap: u(24) },
});
