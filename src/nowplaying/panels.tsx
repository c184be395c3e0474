import { StyleSheet, Text, View } from 'react-native';
import { c } from '@/player/tokens';
import { font } from '@/theme/text';
import { spacing, type } from '@/theme/tokens';
import { Touchable } from '@/ui/touchable';
import { LyricsPanel } from './lyricsPanel';
import { QueuePanel } from './queuePanel';
import { type Panel, setScreenState, useLyrics, useScreen, useShownPanel } from './screen';

export function PanelContent({ panel }: { panel: Panel }) {
  const lyrics = useLyrics();
  const selected = useScreen((state) => state.selected);
  if (panel === 'lyrics' && lyrics) return <LyricsPanel lyrics={lyrics} />;
  if (panel !== 'queue') return null;
  return <QueuePanel selected={selected} onPick={() => setScreenState({ selected: null })} />;
}

export function PanelTabs() {
  const hasLyrics = useLyrics() !== null;
  return (
    <View accessibilityRole="tablist" style={styles.tabs}>
      <PanelTab panel="queue" label="Up next" />
      {hasLyrics && <PanelTab panel="lyrics" label="Lyrics" />}
    </View>
  );
}

function PanelTab({ panel, label }: { panel: Panel; label: string }) {
  const active = useShownPanel() === panel;
  return (
    <Touchable
      kind="button"
      radius={TAB_HEIGHT / 2}
      hitSlop={6}
      accessibilityRole="tab"
      accessibilityLabel={label}
      accessibilityState={{ selected: active }}
      onPress={() => setScreenState({ panel })}
      style={[styles.tab, active && styles.activeTab]}
    >
      <Text style={[styles.tabText, active && styles.activeTabText]}>{label}</Text>
    </Touchable>
  );
}

const TAB_HEIGHT = 32;

const styles = StyleSheet.create({
  tabs: { flexDirection: 'row', gap: spacing.sm, paddingBottom: spacing.sm },
  tab: {
    height: TAB_HEIGHT,
    justifyContent: 'center',
    paddingHorizontal: spacing.md,
    borderRadius: TAB_HEIGHT / 2,
    backgroundColor: 'rgba(255,255,255,0.10)',
  },
  activeTab: { backgroundColor: c.textOnMedia },
  tabText: { ...font(type.subheadline), fontWeight: '600', color: c.textOnMedia },
  activeTabText: { color: '#111114' },
});
