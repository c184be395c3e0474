import { Stack } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { ExtensionPage, PageTab } from '@/extensions/format/pages';
import { useExtensions } from '@/extensions/store';
import { usePageParams } from '@/navigation/params';
import { useTabSlotPage } from '@/navigation/placement';
import { useRootScreenOptions } from '@/navigation/screenOptions';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { u } from '@/theme/tv';
import { TvFocusGuide } from '@/tvfocus/page';
import { EmptyState } from '@/ui/states';
import { TabPager } from '@/ui/tabPager';
import { TvTitle } from '@/ui/tvPageFrame';
import { PageBody } from './pageBody';
import { resolvePageRoute, tabSearch } from './rules';
import { initialTabIndex, onTabRequest, rememberTab } from './tabMemory';

/** The first page of the tab that an extension fills. */
export function ExtensionTabRoute() {
  const page = useTabSlotPage();
  const options = useRootScreenOptions();
  if (page) return <PageScreen key={page.extId} extId={page.extId} pageId={page.pageId} tabRoot />;
  return (
    <>
      <Stack.Screen options={{ ...options, title: 'Extension' }} />
      <EmptyState
        icon="square.grid.2x2"
        title="No extension page here"
        message="Add an extension with a page in Settings, Extensions."
      />
    </>
  );
}

export function ExtensionPageRoute() {
  const { ext = '', page = '', section } = usePageParams<{ ext?: string; page?: string; section?: string }>();
  return <PageScreen extId={ext} pageId={page} sectionId={section} />;
}

type PageScreenProps = { extId: string; pageId: string; sectionId?: string; tabRoot?: boolean };

/** A page of an extension, or one of its sections alone. */
function PageScreen({ extId, pageId, sectionId, tabRoot = false }: PageScreenProps) {
  const ext = useExtensions(({ list }) => list.find(({ manifest }) => manifest.id === extId));
  const rootOptions = useRootScreenOptions();
  const route = ext && resolvePageRoute(ext.manifest, pageId, sectionId);
  const title = route?.section?.title ?? route?.page.title ?? 'Extension';
  const body = () => {
    const problem = extensionProblem(ext);
    if (!ext || problem) return problem;
    const { name } = ext.manifest;
    if (!route)
      return (
        <EmptyState
          icon="square.grid.2x2"
          title="This page is not available"
          message={`${name} no longer has this page.`}
        />
      );
    const { page, tabs, sections, section } = route;
    const shared = { extId, extensionName: name, title };
    if (tabs) return <TabbedPage key={page.id} {...shared} page={page} tabs={tabs} />;
    return (
      <PageBody
        key={page.id}
        {...shared}
        pageId={page.id}
        sections={sections}
        search={section ? undefined : page.search}
        standalone={!!section}
      />
    );
  };
  return (
    <>
      <Stack.Screen options={tabRoot ? { ...rootOptions, title } : { title }} />
      {body()}
    </>
  );
}

/** Why an extension shows nothing, if that is so. */
export function extensionProblem(ext: { manifest: { name: string }; enabled: boolean } | undefined) {
  if (!ext)
    return (
      <EmptyState
        icon="square.grid.2x2"
        title="This extension is not installed"
        message="Add it again in Settings, Extensions."
      />
    );
  return ext.enabled ? null : (
    <EmptyState
      icon="square.grid.2x2"
      title={`${ext.manifest.name} is turned off`}
      message="Turn it on in Settings, Extensions."
    />
  );
}

type TabbedPageProps = {
  extId: string;
  extensionName: string;
  title: string;
  page: ExtensionPage;
  tabs: readonly PageTab[];
};

function TabbedPage({ extId, extensionName, title, page, tabs }: TabbedPageProps) {
  const { gutter } = useLayout();
  const [initialIndex] = useState(() => initialTabIndex(tabs, extId, page.id));
  const [select, setSelect] = useState<{ seq: number; index: number }>();
  const [isInPage, setInPage] = useState(false);
  const pageFocus = isTV && { onFocus: () => setInPage(true), onBlur: () => setInPage(false) };
  const follow = useEffectEvent((ext: string, pageId: string, tabId: string) => {
    const index = tabs.findIndex(({ id }) => id === tabId);
    if (ext === extId && pageId === page.id && index >= 0)
      setSelect((old) => ({ seq: (old?.seq ?? 0) + 1, index }));
  });
  useEffect(() => onTabRequest((...request) => follow(...request)), []);
  return (
    <View style={styles.fill}>
      {isTV && (
        <View style={[styles.title, { paddingHorizontal: gutter }]}>
          <TvTitle title={title} />
        </View>
      )}
      {/* Up from a page leads to the tabs, also where what stands above them is nearer. */}
      <TvFocusGuide trapUp={isInPage} style={styles.fill}>
        <TabPager
          tabs={tabs.map((tab) => ({ key: tab.id, title: tab.title }))}
          initialIndex={initialIndex}
          select={select}
          onIndexChange={(index) => rememberTab(extId, page.id, tabs[index]?.id ?? '')}
          renderPage={({ key }) => {
            const tab = tabs.find(({ id }) => id === key);
            return (
              tab && (
                <View style={styles.fill} {...pageFocus}>
                  <PageBody
                    extId={extId}
                    extensionName={extensionName}
                    pageId={page.id}
                    title={title}
                    sections={tab.sections}
                    search={tabSearch(tab, page)}
                    tvTitle={false}
                  />
                </View>
              )
            );
          }}
        />
      </TvFocusGuide>
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  title: { paddingTop: u(20), paddingBottom: u(20) },
});
