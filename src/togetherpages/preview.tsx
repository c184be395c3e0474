import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { View } from 'react-native';
import { createStyles, useStyles } from '@/theme/theme';
import { sizes, spacing } from '@/theme/tokens';
import { initialTogether } from '@/together/store';
import { MAIN, type Step } from './facts';
import { samples } from './samples';
import { Sections } from './sections';
import { sheetContent } from './sheetContent';

/** For developers: the sheet in the state that `s` names. No page leads here. */
export function TogetherPreview() {
  const styles = useStyles(makeStyles);
  const { s = '' } = useLocalSearchParams<{ s?: string }>();
  const [step, go] = useState<Step>(MAIN);
  const [unfolded, unfold] = useState<string | null>(null);
  const { st: sample = {}, facts } = samples[s] ?? samples['host-apple'] ?? {};
  const st = { ...initialTogether, mode: 'nearby' as const, ...sample };
  const { sections } = sheetContent({
    st,
    item: st.sheet.item,
    playing: null,
    server: { id: 'den', name: 'Den' },
    offline: false,
    env: { nearbyOn: st.mode === 'nearby', network: null },
    step,
    go,
    unfolded,
    unfold,
    ...facts,
  });
  return (
    <View style={styles.page}>
      <Sections sections={sections} />
    </View>
  );
}

/** Once a place to try things in. Its address still leads to an empty page. */
export const TogetherLab = () => null;

const makeStyles = createStyles(({ c }) => ({
  page: {
    flex: 1,
    width: '100%',
    maxWidth: sizes.sheetMaxWidth,
    alignSelf: 'center',
    padding: spacing.lg,
    backgroundColor: c.bgGrouped,
  },
}));
