import { ActivityIndicator, Text, View } from 'react-native';
import { RowHeader } from '@/browse/rowHeader';
import { useExtensions } from '@/extensions/store';
import type { SearchWish } from '@/registry/faces';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { tvFont, tvm } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { EntryRow } from './entryRow';
import { useFeedSearchNow } from './feeds';
import { type GlobalSearch, globalSearches, globalSearchQuery } from './globalSearches';

/** What the extensions find, each in a row of its own below the server's findings. */
export function ExtensionSearchResults(wish: SearchWish) {
  const installed = useExtensions(({ list }) => list);
  const query = globalSearchQuery(wish);
  if (!query) return null;
  return globalSearches(installed).map((search) => (
    <SearchSection key={search.key} search={search} query={query} />
  ));
}

function SearchSection({ search, query }: { search: GlobalSearch; query: string }) {
  const { extId, extensionName, feed, title, shape } = search;
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const { gutter, sectionGap } = useLayout();
  const { status, rows } = useFeedSearchNow({ extId, feed }, query);
  if (rows.length) return <EntryRow extId={extId} title={title} rows={rows} shape={shape} />;
  // One that fails or finds nothing has nothing to say.
  if (status !== 'loading') return null;
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title={title} />
      <View accessibilityLiveRegion="polite" style={[styles.line, { marginHorizontal: gutter }]}>
        <ActivityIndicator size="small" color={c.text2} />
        <Text style={styles.text}>{`Searching ${extensionName}…`}</Text>
      </View>
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  text: { ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)), color: c.text2 },
}));
