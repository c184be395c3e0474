import { useState } from 'react';
import type { MusicOptions, MusicTabKind } from '@/api/music';
import { type Control, ControlBar } from '@/browse/controlBar';
import { OptionSheet } from '@/ui/optionSheet';
import { sortedBy } from './options';
import { SORTS } from './tabs';

const WITHOUT_LIKED: readonly MusicTabKind[] = ['genres', 'liked', 'songs'];

type SortBarProps = {
  tab: MusicTabKind;
  options: MusicOptions;
  onChange(patch: Partial<MusicOptions>): void;
};

/** How a page of a music library is sorted, above its list. */
export function SortBar({ tab, options: { sortBy, sortOrder, favorites }, onChange }: SortBarProps) {
  const [open, setOpen] = useState(false);
  const sorts = SORTS[tab];
  const sort = sorts.find(({ value }) => value === sortBy)?.label ?? 'Name';
  const controls: Control[] = [];
  if (sorts.length > 1)
    controls.push({
      key: 'sort',
      chip: sort,
      icon: 'arrow.up.arrow.down',
      accessibilityLabel: `Sort by ${sort}`,
      label: 'Sort',
      value: sort,
      onPress: () => setOpen(true),
    });
  if (sortBy !== 'Random')
    controls.push({
      key: 'order',
      chip: sortOrder,
      label: 'Order',
      value: sortOrder,
      onPress: () => onChange({ sortOrder: sortOrder === 'Ascending' ? 'Descending' : 'Ascending' }),
    });
  if (!WITHOUT_LIKED.includes(tab))
    controls.push({
      key: 'liked',
      chip: 'Liked',
      icon: 'heart',
      selected: favorites,
      value: 'Liked',
      on: favorites,
      onPress: () => onChange({ favorites: !favorites }),
    });
  return (
    <>
      <ControlBar controls={controls} />
      <OptionSheet
        visible={open}
        title="Sort by"
        options={sorts}
        selected={[sortBy]}
        onSelect={(value) => onChange(sortedBy(value))}
        onClose={() => setOpen(false)}
      />
    </>
  );
}
