import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Stack } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { storage } from '@/accounts/stores';
import { useViews } from '@/api/hooks';
import { audioLibraryKind, isAudioView } from '@/library/kinds';
import { useHeaderEnd, useRootScreenOptions } from '@/navigation/screenOptions';
import { useTabRootPlace } from '@/navigation/tabRoots';
import { HEADER_START } from '@/platform/header';
import { keepText } from '@/settings/keep';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { Chip, chipRowTV } from '@/ui/chip';
import { Icon } from '@/ui/icon';
import { OptionSheet } from '@/ui/optionSheet';
import { GridSkeleton } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { Touchable } from '@/ui/touchable';
import { MusicBrowser } from './browser';

const PICKED = 'music.library';

const nameOf = (library?: BaseItemDto) => library?.Name || 'Music';

/** The Music tab: one of the libraries of music and audiobooks, whichever was picked last. */
export function MusicScreen() {
  const isPushed = useTabRootPlace('(music)', 'music');
  const views = useViews();
  const libraries = views.data?.filter(isAudioView) ?? [];
  const [pickedId, setPickedId] = useState(() => storage.getString(PICKED));
  const [picking, setPicking] = useState(false);
  // By their names, audiobooks mostly come before the music.
  const isMusic = (view: BaseItemDto) => audioLibraryKind(view) === 'music';
  const library = libraries.find(({ Id }) => Id === pickedId) ?? libraries.find(isMusic) ?? libraries[0];
  const hasChoice = libraries.length > 1;
  const rootOptions = useRootScreenOptions({ bar: hasChoice });
  const title = hasChoice ? nameOf(library) : 'Music';
  const pick = () => setPicking(true);
  return (
    <>
      <Stack.Screen
        options={{
          ...(isPushed ? { headerShown: !isTV, headerLargeTitleEnabled: false } : rootOptions),
          title,
          ...(hasChoice && { headerTitle: title, headerRight: () => <PickButton onPress={pick} /> }),
          ...(hasChoice && !isPushed && { headerLeft: () => <Margin /> }),
        }}
      />
      {views.isPending ? (
        <GridSkeleton shape="square" />
      ) : !views.data ? (
        <ErrorState error={views.error} onRetry={() => void views.refetch()} />
      ) : library?.Id ? (
        <MusicBrowser
          key={library.Id}
          libraryId={library.Id}
          kind={audioLibraryKind(library)}
          picker={isTV && hasChoice && <PickChip name={title} onPress={pick} />}
        />
      ) : (
        <EmptyState
          icon="music.note"
          title="No music library"
          message="Add a music library on the server to see it here."
        />
      )}
      <OptionSheet
        visible={picking}
        title="Music library"
        options={libraries.map((one) => ({ value: one.Id ?? '', label: nameOf(one) }))}
        selected={[library?.Id ?? '']}
        onSelect={(id) => {
          setPickedId(id);
          keepText(PICKED, id);
        }}
        onClose={() => setPicking(false)}
      />
    </>
  );
}

/** Lets the title begin where the page's content does. */
const Margin = () => <View style={{ width: useLayout().gutter - HEADER_START }} />;

function PickButton({ onPress }: { onPress(): void }) {
  const { c } = useTheme();
  return (
    <Touchable
      radius={8}
      hitSlop={8}
      accessibilityRole="button"
      accessibilityLabel="Choose music library"
      onPress={onPress}
      containerStyle={useHeaderEnd()}
      style={styles.pick}
    >
      <Text style={[styles.label, { color: c.accent }]}>Library</Text>
      <Icon name="chevron.down" size={12} color={c.accent} weight="semibold" />
    </Touchable>
  );
}

const PickChip = ({ name, onPress }: { name: string; onPress(): void }) => (
  <View style={chipRowTV()}>
    <Chip
      label={name}
      icon="chevron.down"
      accessibilityLabel={`Music library: ${name}. Choose another`}
      onPress={onPress}
    />
  </View>
);

const styles = StyleSheet.create({
  pick: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  label: { ...font(type.body), fontWeight: '500' },
});
