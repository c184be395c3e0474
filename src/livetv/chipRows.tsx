/*
 * Draws the horizontal rows of chips for Live TV: providers, channel groups with links to
 * sections, and recent searches. All three share `ChipRow`, which scrolls sideways and lets a tap
 * reach a chip while the keyboard is open. What is selected comes in through `browsing` and
 * `search`, and a press calls back into them, the section handler or the `iptv` store, so the
 * chips hold no choice of their own.
 */
import { memo, type ReactNode, useDeferredValue } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useRecentSearches } from '@/iptv/hooks';
import { iptv } from '@/iptv/iptv';
import { FAVOURITES_GROUP } from '@/iptv/lists';
import { ALL_PROVIDERS } from '@/iptv/records';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { TvButtonRow } from '@/tvfocus/page';
import { CHIP_REACH, Chip, chipRowTV } from '@/ui/chip';
import type { Searching } from './searching';
import { type LiveTvSection, sectionOf } from './sections';
import type { Browsing } from './useBrowsing';

/** `inset`: the margin at both ends, beneath which the chips run. */
function ChipRow({ inset = 0, children }: { inset?: number; children: ReactNode }) {
  // The inset is padding of the scrolled content, not a margin of the scroller: chips start in
  // line with the page yet run to the screen's edge when scrolled.
  const styles = useStyles(makeStyles);
  return (
    <TvButtonRow>
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        style={styles.scroller}
        contentContainerStyle={[styles.chips, { paddingHorizontal: inset }, chipRowTV()]}
      >
        {children}
      </ScrollView>
    </TvButtonRow>
  );
}

type ChipsProps = { browsing: Browsing; inset: number };

/**
 * The entry for all providers is put in front as if it were a provider, so one comparison with
 * `view` marks the selected chip and one call to `chooseView` serves them all.
 */
export function ProviderChips({ browsing: { view, providers, chooseView }, inset }: ChipsProps) {
  return (
    <ChipRow inset={inset}>
      {[{ id: ALL_PROVIDERS, name: 'All providers' }, ...providers].map(({ id, name }) => (
        <Chip
          key={id}
          label={name}
          icon={id === ALL_PROVIDERS ? 'square.stack' : 'tv'}
          selected={id === view}
          onPress={() => chooseView(id)}
        />
      ))}
    </ChipRow>
  );
}

/**
 * `onChoose` takes the key so that every chip can share one function. A closure made for each chip
 * would be new at each render and defeat the `memo`.
 */
type GroupChipProps = { group: string; label: string; selected: boolean; onChoose(key: string): void };

// A provider may have hundreds: only those that changed are drawn.
const GroupChip = memo(({ group, label, selected, onChoose }: GroupChipProps) => (
  <Chip
    label={label}
    icon={group === FAVOURITES_GROUP ? 'heart.fill' : undefined}
    selected={selected}
    onPress={() => onChoose(group)}
  />
));

/** More than are in sight: of hundreds of groups the others follow the channels. */
const FIRST_CHIPS = 16;

type GroupChipsProps = ChipsProps & { isSearching: boolean; onSection(section: LiveTvSection): void };

export function GroupChips({ browsing, inset, isSearching, onSection }: GroupChipsProps) {
  // The first render gets at most 16 entries; React then draws the full list in a render of lower
  // priority. With 300 groups, 16 chips appear at once and 284 follow. Later changes of the
  // entries lag in the same way, while the selection below uses the current group straight away.
  const entries = useDeferredValue(browsing.entries, browsing.entries.slice(0, FIRST_CHIPS));
  return (
    <ChipRow inset={inset}>
      {entries.map((entry) => {
        // During a search no group is marked, though `browsing.group` keeps its value and is
        // marked again afterwards.
        if (entry.kind === 'group') {
          const { key, label } = entry.group;
          return (
            <GroupChip
              key={key}
              group={key}
              label={label}
              selected={!isSearching && key === browsing.group}
              onChoose={browsing.chooseGroup}
            />
          );
        }
        // Entries of other kinds draw nothing. Past this check the entry is known to carry a
        // `section`.
        if (entry.kind !== 'section') return null;
        const section = sectionOf(entry.section.key);
        return (
          <Chip
            key={entry.key}
            label={section.label}
            icon={section.icon}
            onPress={() => onSection(section)}
          />
        );
      })}
    </ChipRow>
  );
}

/** What was searched for lately, while nothing is typed. */
export function RecentSearches({ view, search, inset }: { view: string; search: Searching; inset?: number }) {
  const styles = useStyles(makeStyles);
  // Called before the early return, as hooks must run in the same order at each render.
  const recent = useRecentSearches(view);
  // Needs the search to be on, its text empty and at least one recent query. Choosing a chip sets
  // the text, which makes this row disappear.
  if (!search.isOn || search.hasText || !recent.length) return null;
  return (
    <View>
      <Text accessibilityRole="header" style={[styles.heading, { marginHorizontal: inset }]}>
        RECENT SEARCHES
      </Text>
      <ChipRow inset={inset}>
        {recent.map((query) => (
          <Chip
            key={query}
            label={query}
            icon="clock.arrow.circlepath"
            accessibilityLabel={`Search again for ${query}`}
            onPress={() => search.set(query)}
          />
        ))}
        <Chip
          label="Clear"
          accessibilityLabel="Clear recent searches"
          onPress={() => iptv.clearSearches(view)}
        />
      </ChipRow>
    </View>
  );
}

/**
 * `flexGrow: 0` keeps a horizontal scroller as high as its chips; otherwise it would take the free
 * height of the column.
 */
const makeStyles = createStyles(({ c }) => ({
  scroller: { flexGrow: 0 },
  chips: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, paddingVertical: CHIP_REACH },
  heading: {
    ...font(type.caption1),
    fontWeight: '600',
    letterSpacing: 0.4,
    color: c.text3,
    marginTop: scaled(spacing.sm),
    marginBottom: spacing.xs,
  },
}));
