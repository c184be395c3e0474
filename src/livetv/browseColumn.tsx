import { memo, type Ref, use, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { type ScrollView, Text, type View } from 'react-native';
import { type BrowseEntry, PROVIDERS_ENTRY, SEARCH_ENTRY } from '@/iptv/browseColumn';
import { ALL_GROUP, FAVOURITES_GROUP, RECENTS_GROUP } from '@/iptv/lists';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { hasLostFocus, inheritFocus } from '@/tvfocus/engine';
import { TvFocusGuide, TvPageContext } from '@/tvfocus/page';
import { TvScrollView } from '@/tvfocus/scroll';
import { counted } from '@/ui/format';
import { Icon, type IconName } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { LIVE_TV_SECTIONS, type LiveTvSection, sectionOf } from './sections';

const BROWSE_WIDTH = scaled(isTV ? 236 : 220);

type Entry = Exclude<BrowseEntry, { kind: 'heading' | 'provider' }>;

type BrowseColumnProps = {
  /** With another provider the column begins at its top again. */
  view: string;
  entries: readonly BrowseEntry[];
  /** The key of the group that shows, or of the search. */
  selected: string;
  /** A failure has a button that takes the focus. */
  beside: 'channels' | 'nothing' | 'failure';
  bottom: number;
  searchRef: Ref<View>;
  onSearch(): void;
  onGroup(key: string): void;
  onSection(section: LiveTvSection): void;
  onProviders(): void;
};

/** Beside the channels: what the list can show, and where else to go. */
export function BrowseColumn({
  view,
  entries,
  selected,
  beside,
  bottom,
  searchRef,
  onSearch,
  onGroup,
  onSection,
  onProviders,
}: BrowseColumnProps) {
  const styles = useStyles(makeStyles);
  const shown = useFirstFocus(beside);
  const list = useRef<ScrollView>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: see `view`
  useEffect(() => list.current?.scrollTo({ y: 0, animated: false }), [view]);
  // Whoever leaves the search comes back to where it was opened.
  const [isNew, setNew] = useState(true);
  if (isNew && selected === SEARCH_ENTRY) setNew(false);
  const press = (key: string) => {
    const section = LIVE_TV_SECTIONS.find((one) => `section:${one.key}` === key);
    if (section) onSection(section);
    else if (key === SEARCH_ENTRY) onSearch();
    else if (key === PROVIDERS_ENTRY) onProviders();
    else onGroup(key);
  };
  return (
    <TvFocusGuide autoFocus trapVertical style={styles.column}>
      <TvScrollView
        ref={list}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.rows, { paddingBottom: bottom }]}
      >
        {entries.map((entry) => {
          if (entry.kind === 'provider') return null;
          if (entry.kind !== 'heading')
            return (
              <EntryRow
                key={entry.key}
                ref={entry.key === SEARCH_ENTRY ? searchRef : entry.key === selected ? shown : undefined}
                id={entry.key}
                {...lookOf(entry)}
                selected={entry.key === selected}
                firstFocus={isNew && beside !== 'failure' && entry.key === selected}
                onPress={press}
              />
            );
          return (
            <Text key={entry.key} accessibilityRole="header" style={styles.heading}>
              {entry.label.toUpperCase()}
            </Text>
          );
        })}
      </TvScrollView>
    </TvFocusGuide>
  );
}

/** The page may have been open before it had channels: what had the focus then is gone. */
function useFirstFocus(beside: BrowseColumnProps['beside']): Ref<View> {
  const page = use(TvPageContext);
  const shown = useRef<View>(null);
  useEffect(() => {
    if (isTV && page && shown.current) inheritFocus(page, shown.current);
  }, [page]);
  // The last favourite goes with its heart, and the button that tries again as soon as it is pressed.
  useLayoutEffect(() => {
    if (isTV && page && beside !== 'failure' && shown.current && hasLostFocus())
      inheritFocus(page, shown.current);
  }, [page, beside]);
  return shown;
}

const GROUP_ICONS: Record<string, IconName> = {
  [FAVOURITES_GROUP]: 'heart.fill',
  [RECENTS_GROUP]: 'clock.arrow.circlepath',
  [ALL_GROUP]: 'square.grid.2x2',
};

type Look = { icon?: IconName; label: string; spoken?: string; count?: number; leadsAway?: boolean };

function lookOf(entry: Entry): Look {
  switch (entry.kind) {
    case 'search':
      return { icon: 'magnifyingglass', label: 'Search', spoken: 'Search channels' };
    case 'group': {
      const { key, label, count } = entry.group;
      const spoken = `${label}, ${counted(count, 'channel')}`;
      return { icon: GROUP_ICONS[key], label, count, spoken };
    }
    case 'section': {
      const { icon, label } = sectionOf(entry.section.key);
      return { icon, label, leadsAway: true };
    }
    case 'providers':
      return {
        icon: 'gearshape',
        label: 'Manage providers',
        spoken: 'Manage providers: add, edit, reorder, reload or remove',
        leadsAway: true,
      };
  }
}

type EntryRowProps = Look & {
  id: string;
  selected: boolean;
  firstFocus: boolean;
  ref?: Ref<View>;
  onPress(id: string): void;
};

// A provider may have hundreds of groups: only those that changed are drawn.
const EntryRow = memo(function EntryRow({
  id,
  icon,
  label,
  spoken = label,
  count,
  leadsAway,
  selected,
  firstFocus,
  ref,
  onPress,
}: EntryRowProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const isAccented = selected || id === FAVOURITES_GROUP;
  return (
    <Touchable
      ref={ref}
      kind="row"
      radius={radius.md}
      firstFocus={firstFocus}
      accessibilityRole="button"
      accessibilityLabel={spoken}
      accessibilityState={{ selected }}
      onPress={() => onPress(id)}
      containerStyle={id === PROVIDERS_ENTRY && styles.apart}
      style={({ pressed, hovered }) => [
        styles.row,
        (pressed || hovered) && styles.lit,
        selected && styles.selected,
      ]}
    >
      <Icon
        name={icon ?? 'circle'}
        size={scaled(iconSize.sm)}
        color={icon ? (isAccented ? c.accent : c.text2) : 'transparent'}
      />
      <Text numberOfLines={1} style={[styles.label, selected && styles.selectedLabel]}>
        {label}
      </Text>
      {count !== undefined && <Text style={styles.count}>{count}</Text>}
      {leadsAway && (
        <Icon name="chevron.right" size={scaled(iconSize.xs)} color={c.text3} weight="semibold" />
      )}
    </Touchable>
  );
});

const makeStyles = createStyles(({ c }) => ({
  column: { width: BROWSE_WIDTH },
  rows: { paddingTop: spacing.xs },
  heading: {
    ...font(type.caption1),
    fontWeight: '600',
    letterSpacing: 0.4,
    color: c.text3,
    marginTop: scaled(spacing.lg),
    marginBottom: scaled(spacing.xs),
    marginLeft: scaled(spacing.md),
  },
  apart: { marginTop: scaled(spacing.lg) },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: scaled(spacing.sm),
    minHeight: scaled(sizes.rowMin),
    paddingHorizontal: scaled(spacing.md),
    borderRadius: radius.md,
  },
  lit: { backgroundColor: c.surface2 },
  selected: { backgroundColor: c.accentSoft },
  label: { ...font(type.subheadline), color: c.text, flex: 1 },
  selectedLabel: { fontWeight: '600' },
  count: { ...font(type.caption1, { tabular: true }), color: c.text3 },
}));
