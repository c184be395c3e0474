/*
 * Shows filter chips, text fields and a debounced search field in working order. The chips keep
 * their choice in local state, while the search section gets its text, its query and its buttons'
 * actions from a single useSearchText hook. Nothing here filters or searches real data.
 */
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { sizes, spacing, type } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { Chip, chipRowTV } from '@/ui/chip';
import { useSearchText } from '@/ui/searchInput';
import { TextField } from '@/ui/textField';
import { Line, Section } from '../parts';

/**
 * Each name serves as React key, label and entry in the chosen list, so no two may be alike.
 */
const FILTERS = ['Unplayed', 'Favourites', 'Resumable', '4K', 'HDR', 'With subtitles'];

export function Inputs() {
  const { c } = useTheme();
  const [chosen, setChosen] = useState(['Favourites']);
  const search = useSearchText(sizes.searchDebounce);
  // Works from the old list, so quick presses build on each other. From ['Favourites'], pressing
  // '4K' gives ['Favourites', '4K'], and pressing '4K' again gives ['Favourites'].
  const toggle = (name: string) =>
    setChosen((old) => (old.includes(name) ? old.filter((other) => other !== name) : [...old, name]));
  // The search field takes its key from the hook: when fieldKey changes, React mounts a new field
  // instead of updating the old one. The label is not shown but still passed.
  return (
    <>
      <Section title="Chips">
        <ScrollView
          horizontal
          showsHorizontalScrollIndicator={false}
          contentContainerStyle={[{ gap: spacing.sm }, chipRowTV()]}
        >
          <Chip label="Sort: Name" icon="arrow.up.arrow.down" onPress={() => {}} />
          {FILTERS.map((name) => (
            <Chip key={name} label={name} selected={chosen.includes(name)} onPress={() => toggle(name)} />
          ))}
          <Chip label="Clear" accessibilityLabel="Clear filters" onPress={() => setChosen([])} />
        </ScrollView>
      </Section>
      <Section title="Text fields">
        <View style={{ gap: spacing.lg, maxWidth: sizes.formMaxWidth }}>
          <TextField label="Server address" placeholder="media.example.org" autoCapitalize="none" />
          <TextField label="Password" defaultValue="secret" secureTextEntry />
          <TextField label="Name" defaultValue="نور" />
        </View>
      </Section>
      <Section title="Search">
        <TextField
          key={search.fieldKey}
          {...search.inputProps}
          label="Search"
          labelShown={false}
          placeholder="Search"
          style={{ maxWidth: sizes.formMaxWidth }}
        />
        <Text style={[font(type.body), { color: c.text2 }]}>Query: {search.query}</Text>
        <Line>
          <Button variant="smallTonal" title="Search for tides" onPress={() => search.set('tides')} />
          <Button variant="smallTonal" title="Clear" disabled={!search.hasText} onPress={search.clear} />
        </Line>
      </Section>
    </>
  );
}
