import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { spacing } from '@/theme/tokens';
import { isTvModern } from '@/theme/tvLook';
import { TvFocusGuide } from '@/tvfocus/page';
import { Chip, chipRowTV } from '@/ui/chip';
import { TvTab } from '@/ui/tvButtons';
import { TvToolbarRow } from '@/ui/tvPageFrame';

type SeasonPickerProps = {
  seasons: readonly { id: string; name: string }[];
  current: string | null | undefined;
  onPick(id: string): void;
};

/** On a TV the focus enters at the season that shows. */
export function SeasonPicker({ seasons, current, onPick }: SeasonPickerProps) {
  const { gutter } = useLayout();
  const [shown, setShown] = useState<View | null>(null);
  const Choice = isTvModern ? TvTab : Chip;
  const choices = seasons.map(({ id, name }) => (
    <Choice
      key={id}
      ref={id === current ? setShown : undefined}
      label={name}
      selected={id === current}
      onPress={() => onPick(id)}
    />
  ));
  if (!isTV)
    return (
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        contentContainerStyle={[styles.chips, { paddingHorizontal: gutter }]}
      >
        {choices}
      </ScrollView>
    );
  return (
    <TvFocusGuide destinations={[shown]} style={{ marginHorizontal: gutter }}>
      {isTvModern ? (
        <TvToolbarRow inset={gutter} tabs>
          {choices}
        </TvToolbarRow>
      ) : (
        <View style={[styles.lines, chipRowTV()]}>{choices}</View>
      )}
    </TvFocusGuide>
  );
}

const styles = StyleSheet.create({
  chips: { gap: spacing.sm },
  lines: { flexDirection: 'row', flexWrap: 'wrap' },
});
