import { router } from 'expo-router';
import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useApi } from '@/accounts/session';
import { queryClient } from '@/api/cache';
import { RowHeader, type RowHeaderProps } from '@/browse/rowHeader';
import { useTabBottomPadding } from '@/browse/tabBar';
import { extensionFeedsKey, SEARCH_DEBOUNCE_MS } from '@/extensions/feeds';
import type { PageSearch, PageSection } from '@/extensions/format/pages';
import { pageHref } from '@/navigation/extensionLinks';
import { RefreshControl } from '@/platform/refreshControl';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { useTheme } from '@/theme/theme';
import { spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { TvFocusGuide } from '@/tvfocus/page';
import { TvScrollView } from '@/tvfocus/scroll';
import { SearchInput } from '@/ui/inlineSearch';
import { usePullRefresh } from '@/ui/refresh';
import { useSearchText } from '@/ui/searchInput';
import { TvTitle } from '@/ui/tvPageFrame';
import { useFeedSearch, useFeedSection } from '../feeds';
import { useExtGroup } from '../useOpenEntry';
import { InfiniteEntries } from './infiniteEntries';
import { EMPTY_TEXT, splitSections } from './rules';
import { SectionBlock } from './sectionBlock';

type PageBodyProps = {
  extId: string;
  extensionName: string;
  pageId: string;
  title: string;
  sections: readonly PageSection[];
  search?: PageSearch;
  /** One section shows alone: the page's title already names it. */
  standalone?: boolean;
  /** A TV's page draws its title, unless tabs stand above it. */
  tvTitle?: boolean;
};

/** The sections of a page or a tab, with its search above them. */
export function PageBody(props: PageBodyProps) {
  const { extId, extensionName, title, sections, search, tvTitle = true } = props;
  const { gutter } = useLayout();
  const { query, hasText, fieldKey, inputProps, clear } = useSearchText(SEARCH_DEBOUNCE_MS);
  const found = useFeedSearch(search ? { extId, feed: search.feed } : null, query);
  const hasTitle = isTV && tvTitle;
  return (
    <View style={styles.fill}>
      {(search || hasTitle) && (
        <TvFocusGuide autoFocus trapRight style={[styles.toolbar, { paddingHorizontal: gutter }]}>
          {hasTitle && <TvTitle title={title} />}
          {search && (
            <SearchInput
              search={{ field: { key: fieldKey, inputProps }, hasText, clear }}
              placeholder={search.placeholder || `Search ${extensionName}`}
              style={[styles.field, hasTitle && styles.atEnd]}
            />
          )}
        </TvFocusGuide>
      )}
      {search && query ? (
        <InfiniteEntries
          extId={extId}
          extensionName={extensionName}
          feed={found}
          layout="grid"
          shape={sections.find(({ layout }) => layout === 'grid')?.shape ?? 'thumb'}
          empty={`Nothing matches "${query}".`}
        />
      ) : (
        // What takes the place of a section that was loading takes over its focus, which would go to the search.
        <TvFocusGuide autoFocus style={styles.fill}>
          <Sections {...props} />
        </TvFocusGuide>
      )}
    </View>
  );
}

/** Asks anew for every list of the extension that is on the screen. */
function useRefreshFeeds(extId: string): (() => Promise<void>) | undefined {
  const { scope } = useApi();
  if (isTV) return undefined;
  return () => queryClient.refetchQueries({ queryKey: extensionFeedsKey(scope, extId), type: 'active' });
}

function Sections(props: PageBodyProps) {
  const { extId, extensionName, pageId, sections, standalone } = props;
  const { c } = useTheme();
  const group = useExtGroup();
  const bottom = useTabBottomPadding();
  const refresh = useRefreshFeeds(extId);
  const pull = usePullRefresh(refresh);
  const { blocks, endless } = splitSections(sections);
  const rows = (
    <Blocks>
      {blocks.map(({ section, mode }, at) => (
        <SectionBlock
          key={section.id}
          extId={extId}
          extensionName={extensionName}
          section={section}
          mode={mode}
          where="page"
          firstFocus={at === 0}
          onSeeAll={
            mode === 'preview' ? () => router.push(pageHref(group, extId, pageId, section.id)) : undefined
          }
        />
      ))}
    </Blocks>
  );
  if (endless)
    return (
      <LastSection
        extId={extId}
        extensionName={extensionName}
        section={endless}
        focusFirst={!blocks.length}
        onRefresh={refresh}
        header={
          standalone ? undefined : (
            <>
              {rows}
              <SectionTitle title={endless.title} gapBelow={endless.layout === 'list' ? undefined : 0} />
            </>
          )
        }
      />
    );
  return (
    <TvScrollView
      keyboardDismissMode="on-drag"
      keyboardShouldPersistTaps="handled"
      showsVerticalScrollIndicator={!isTV}
      contentContainerStyle={{ paddingBottom: bottom }}
      refreshControl={
        pull.onRefresh && (
          <RefreshControl refreshing={pull.refreshing} onRefresh={pull.onRefresh} tint={c.text2} />
        )
      }
    >
      {rows}
    </TvScrollView>
  );
}

/** On a TV, up from a lower row leads to the one above it, though the search may lie nearer by then. */
function Blocks({ children: [first, ...others] }: { children: ReactElement[] }) {
  const [isBelow, setBelow] = useState(false);
  if (!isTV)
    return (
      <>
        {first}
        {others}
      </>
    );
  return (
    <TvFocusGuide trapUp={isBelow}>
      <View onFocus={() => setBelow(false)}>{first}</View>
      <View onFocus={() => setBelow(true)}>{others}</View>
    </TvFocusGuide>
  );
}

/** Heads the entries that follow. `gapBelow` as in RowHeader. */
export function SectionTitle({ title, gapBelow }: Pick<RowHeaderProps, 'title' | 'gapBelow'>) {
  const { sectionGap } = useLayout();
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title={title} gapBelow={gapBelow} />
    </View>
  );
}

type LastSectionProps = {
  extId: string;
  extensionName: string;
  section: PageSection;
  focusFirst: boolean;
  header?: ReactElement;
  onRefresh?(): unknown;
};

function LastSection({ section, ...list }: LastSectionProps) {
  const { feed, refreshSeconds, layout, shape } = section;
  const entries = useFeedSection({ extId: list.extId, feed, refreshSeconds }, { paged: true });
  return (
    <InfiniteEntries
      {...list}
      feed={entries}
      layout={layout === 'list' ? 'list' : 'grid'}
      shape={shape}
      empty={EMPTY_TEXT}
    />
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  toolbar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: isTV ? u(24) : spacing.sm,
    paddingTop: isTV ? u(20) : spacing.md,
    paddingBottom: isTV ? u(12) : spacing.xs,
    ...(isTV && { minHeight: u(104) }),
  },
  field: isTV ? { width: u(760) } : { flex: 1 },
  atEnd: { marginLeft: 'auto' },
});
