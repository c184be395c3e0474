import type { ReactElement } from 'react';
import { Text, View } from 'react-native';
import { GridList } from '@/browse/gridList';
import { useTabBottomPadding } from '@/browse/tabBar';
import type { VodCategory } from '@/iptv/vod/records';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { TvScrollView } from '@/tvfocus/scroll';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { Note } from './pageParts';

type CategoryListProps = {
  categories: readonly VodCategory[];
  onOpen(category: VodCategory): void;
  /** Reaches from edge to edge. */
  header: ReactElement;
  /** In place of categories, when there are none. */
  note: string;
  /** On a TV the screen's focus begins on the first one. */
  firstFocus: boolean;
};

const ROW_HEIGHT = scaled(sizes.settingsAccountRow - spacing.xs);
const TV_COLUMNS = 3;

export const CategoryList = isTV ? TvCategories : TouchCategories;

function TouchCategories({ categories, onOpen, header, note }: CategoryListProps) {
  const { bp, contentWidth, gap, gutter } = useLayout();
  const columns = bp === 'compact' ? 1 : 2;
  return (
    <GridList
      grid={{ columns, gap, gutter, tileWidth: contentWidth, onLayout() {} }}
      items={categories}
      keyOf={({ id }) => id}
      tileHeight={ROW_HEIGHT}
      rowGap={0}
      top={0}
      bottom={useTabBottomPadding()}
      header={<View style={{ marginHorizontal: -gutter }}>{header}</View>}
      empty={<Note text={note} />}
      endDistance={0}
      renderTile={(category) => <CategoryRow category={category} onOpen={onOpen} />}
    />
  );
}

function TvCategories({ categories, onOpen, header, note, firstFocus }: CategoryListProps) {
  const { contentWidth, gap, gutter } = useLayout();
  const styles = useStyles(makeStyles);
  const width = Math.floor((contentWidth - 2 * gutter - (TV_COLUMNS - 1) * gap) / TV_COLUMNS);
  return (
    <TvScrollView contentContainerStyle={{ paddingBottom: useTabBottomPadding() }}>
      {header}
      <View style={[styles.columns, { gap, marginHorizontal: gutter }]}>
        {categories.map((category, at) => (
          <View key={category.id} style={{ width }}>
            <CategoryRow category={category} firstFocus={firstFocus && at === 0} onOpen={onOpen} />
          </View>
        ))}
        {!categories.length && <Note text={note} />}
      </View>
    </TvScrollView>
  );
}

type CategoryRowProps = {
  category: VodCategory;
  firstFocus?: boolean;
  onOpen(category: VodCategory): void;
};

function CategoryRow({ category, firstFocus, onOpen }: CategoryRowProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  return (
    <Touchable
      kind="row"
      radius={isTV ? radius.lg : 0}
      firstFocus={firstFocus}
      accessibilityRole="button"
      accessibilityLabel={category.name}
      onPress={() => onOpen(category)}
      style={({ pressed, hovered }) => [styles.row, (pressed || hovered) && styles.lit]}
    >
      <Text numberOfLines={1} style={styles.name}>
        {category.name}
      </Text>
      <Icon name="chevron.right" size={scaled(iconSize.xs)} color={c.text3} weight="semibold" />
    </Touchable>
  );
}

const makeStyles = createStyles(({ c }) => ({
  columns: { flexDirection: 'row', flexWrap: 'wrap' },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: scaled(spacing.md),
    minHeight: ROW_HEIGHT,
    ...(isTV
      ? { paddingHorizontal: scaled(spacing.lg), borderRadius: radius.lg, backgroundColor: c.surface }
      : { borderBottomWidth: sizes.hairline, borderColor: c.separator }),
  },
  lit: { backgroundColor: c.surface2 },
  name: { ...font(type.body), color: c.text, flex: 1 },
}));
