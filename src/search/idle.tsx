import { useDeferredValue } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useBrowseRows } from '@/api/searchHooks';
import { ItemRow } from '@/browse/itemRow';
import { ListRow } from '@/browse/listRow';
import { RowHeader } from '@/browse/rowHeader';
import { useLayout } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { LoadingList } from '@/tvfocus/place';
import { Button } from '@/ui/button';
import { useIsDrawn } from '@/ui/drawn';
import { Icon } from '@/ui/icon';
import { shapeFor } from '@/ui/imageRules';
import { EmptyState, ErrorState } from '@/ui/states';
import { BROWSE_EMPTY_TEXTS, type BrowseKind, browseQueries } from './browseRules';
import { clearRecentSearches, useRecentSearches } from './recent';

type IdleProps = {
  kind: BrowseKind;
  localOnly: boolean;
  /** Looks for a text of before. */
  onPick(term: string): void;
};

/** Before anything is looked for: what was looked for lately, and titles to look through. */
export function Idle({ kind, localOnly, onPick }: IdleProps) {
  const terms = useRecentSearches();
  const hasRecent = kind === 'all' && terms.length > 0;
  return (
    <>
      {hasRecent && <RecentSearches terms={terms} onPick={onPick} />}
      {localOnly ? !hasRecent && <Hint /> : <BrowseRows key={kind} kind={kind} hint={!hasRecent} />}
    </>
  );
}

/** Enough for the first sight. */
const FIRST_ROWS = 2;

function BrowseRows({ kind, hint }: { kind: BrowseKind; hint: boolean }) {
  const queries = browseQueries(kind);
  const { data, error, isPending, refetch } = useBrowseRows(kind, queries);
  const later = useDeferredValue(data);
  const shown = useIsDrawn() ? queries : queries.slice(0, FIRST_ROWS);
  if (!data && !isPending)
    return (
      // The focus goes to the first row that comes: each is a list of its own.
      <LoadingList value={null}>
        <ErrorState error={error} onRetry={() => void refetch()} />
      </LoadingList>
    );
  if (data?.length === 0 && kind === 'all') return hint && <Hint />;
  if (data?.length === 0)
    return <EmptyState icon="magnifyingglass" title="Nothing to list" message={BROWSE_EMPTY_TEXTS[kind]} />;
  // A row is the same before and after its titles come: the focus may be in it.
  return shown.map(({ key, title, query }, at) => {
    const rows = at < FIRST_ROWS ? data : later;
    const items = rows?.find((row) => row.key === key)?.items;
    const shape = shapeFor({ Type: query.types[0] });
    return <ItemRow key={key} title={title} items={items} shape={shape} isLoading={!rows} />;
  });
}

const HINT = {
  title: 'Search your server',
  message: 'Find movies, shows, episodes, albums, songs, artists and people.',
};

function Hint() {
  const { c } = useTheme();
  const { gutter } = useLayout();
  if (!isTvModern) return <EmptyState icon="magnifyingglass" {...HINT} />;
  return (
    <View style={[styles.hint, { marginHorizontal: gutter }]}>
      <Text style={[styles.hintTitle, { color: c.text }]}>{HINT.title}</Text>
      <Text style={[styles.hintText, { color: c.text2 }]}>{HINT.message}</Text>
    </View>
  );
}

function RecentSearches({ terms, onPick }: { terms: readonly string[]; onPick(term: string): void }) {
  const { gutter, sectionGap } = useLayout();
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title="Recent searches" />
      {terms.map((term, at) => (
        <RecentRow key={term} term={term} last={at === terms.length - 1} onPress={() => onPick(term)} />
      ))}
      <View style={[styles.clear, { marginLeft: gutter - BUTTON_PAD }]}>
        <Button title="Clear recent searches" variant="text" onPress={clearRecentSearches} />
      </View>
    </View>
  );
}

function RecentRow({ term, last, onPress }: { term: string; last: boolean; onPress(): void }) {
  const { c } = useTheme();
  return (
    <ListRow
      label={[`Search for ${term}`]}
      onPress={onPress}
      minHeight={isTvModern ? u(64) : scaled(sizes.rowMin)}
      lead={last || isTvModern ? undefined : ICON}
    >
      <Icon name="clock.arrow.circlepath" size={ICON} color={c.text3} />
      <Text numberOfLines={1} style={[styles.term, scriptStyle(term, styles.term), { color: c.text }]}>
        {term}
      </Text>
    </ListRow>
  );
}

/** Of a text button: its word stands below the icons. */
const BUTTON_PAD = isTvModern ? u(tvm.size.actionPadX) : spacing.sm;
const ICON = isTvModern ? u(32) : scaled(iconSize.md);

const styles = StyleSheet.create({
  term: { ...(isTvModern ? tvFont(tvm.type.body) : font(type.callout)), flex: 1 },
  clear: { alignItems: 'flex-start', marginTop: spacing.xs },
  hint: { marginTop: u(80), gap: u(16) },
  hintTitle: tvFont(tvm.type.pageTitle),
  hintText: tvFont(tvm.type.body),
});
