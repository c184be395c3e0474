/*
 * Puts the tab pager through its paces: a jump to a tab from outside, a change in the number of
 * tabs, and pages that scroll, refresh and hold state. The parent owns the tab count and the jump
 * request, while each page counts its own presses.
 */
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { RefreshControl } from '@/platform/refreshControl';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { type } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { usePullRefresh } from '@/ui/refresh';
import { TabPager } from '@/ui/tabPager';
import { Line, Section } from '../parts';

/**
 * The title is also the key, so titles must be unique.
 */
const TABS = ['Albums', 'Artists', 'Songs', 'Playlists', 'Genres', 'Recently played'].map((title) => ({
  key: title,
  title,
}));

export function Pager() {
  const [count, setCount] = useState(TABS.length);
  // A jump is an index with a running number. Each press raises seq, so a second jump to Genres,
  // index 4, still differs from the first.
  const [select, setSelect] = useState({ seq: 0, index: 0 });
  // The second button switches between all six tabs and the first two.
  return (
    <Section title="Tab pager">
      <Line>
        <Button
          variant="smallTonal"
          title="Jump to Genres"
          onPress={() => setSelect((old) => ({ seq: old.seq + 1, index: 4 }))}
        />
        <Button
          variant="smallTonal"
          title={count === TABS.length ? 'Fewer tabs' : 'All tabs'}
          onPress={() => setCount(count === TABS.length ? 2 : TABS.length)}
        />
      </Line>
      <View style={{ height: 420 }}>
        <TabPager
          tabs={TABS.slice(0, count)}
          select={select}
          renderPage={(tab) => <Page title={tab.title} />}
        />
      </View>
    </Section>
  );
}

function Page({ title }: { title: string }) {
  const { c } = useTheme();
  const [presses, setPresses] = useState(0);
  // Pulling down sets this page's counter back to 0, which makes a finished refresh visible.
  const refresh = usePullRefresh(() => setPresses(0));
  return (
    <ScrollView
      refreshControl={<RefreshControl {...refresh} tint={c.text3} />}
      contentContainerStyle={{ padding: 24 }}
    >
      <Text style={[font(type.title2), { color: c.text }]}>{title}</Text>
      <Button variant="text" title={`Pressed ${presses}`} onPress={() => setPresses(presses + 1)} />
    </ScrollView>
  );
}
