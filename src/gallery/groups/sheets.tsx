/*
 * Opens each kind of sheet from a button: a list of actions, a single choice, several choices, a
 * choice without options and a sheet of fixed height. One state value names the open sheet, and
 * each sheet compares it with its own name, so two can't be open together. The chosen order and
 * years are kept apart from it and survive closing. Picking an action closes its sheet first and
 * then leads on to a toast or to the order sheet.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { scaled } from '@/theme/text';
import { useStyles, useTheme } from '@/theme/theme';
import { iconSize } from '@/theme/tokens';
import { TvScrollView } from '@/tvfocus/scroll';
import { Button } from '@/ui/button';
import { Icon, type IconName } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { OptionSheet } from '@/ui/optionSheet';
import { afterSheets, makeSheetStyles, Sheet, SheetRow } from '@/ui/sheet';
import { toast } from '@/ui/toast';
import { Line, Section } from '../parts';

const ORDERS = ['Name', 'Date added', 'Release date', 'Rating'].map((label) => ({ value: label, label }));
/**
 * Forty years counting down, from 2025 - 0 = 2025 to 2025 - 39 = 1986. The two years selected at
 * the start lie within them.
 */
const YEARS = Array.from({ length: 40 }, (_, at) => ({ value: 2025 - at, label: String(2025 - at) }));
const ACTIONS: [IconName, string][] = [
  ['play.fill', 'Play'],
  ['heart', 'Add to favourites'],
  ['text.badge.plus', 'Add to playlist'],
];

/**
 * null means that no sheet is open. The button list excludes it, so each button must name a real
 * sheet.
 */
type Open = 'actions' | 'order' | 'years' | 'empty' | 'full' | null;

export function Sheets() {
  const [open, setOpen] = useState<Open>(null);
  const [order, setOrder] = useState('Name');
  // Kept in the order of choosing, not sorted: taking 2019 out of [2019, 2004] leaves [2004], and
  // choosing it again gives [2004, 2019]. The toggle works from the old state, so quick presses in
  // a row don't lose each other.
  const [years, setYears] = useState<number[]>([2019, 2004]);
  const close = () => setOpen(null);
  const names: [Exclude<Open, null>, string][] = [
    ['actions', 'Actions'],
    ['order', 'One choice'],
    ['years', 'Several choices'],
    ['empty', 'No choice'],
    ['full', 'Fixed height'],
  ];
  return (
    <Section title="Sheets">
      <Line>
        {names.map(([name, title]) => (
          <Button key={name} variant="tonal" title={title} onPress={() => setOpen(name)} />
        ))}
      </Line>
      <Sheet
        visible={open === 'actions'}
        title="The Lighthouse Keeper of the Outer Banks"
        subtitle="1999"
        art={
          <ItemImage
            item={{ Id: 'a', Type: 'Movie', Name: 'Tides' }}
            variant="poster"
            aspectRatio={2 / 3}
            width={scaled(40)}
            hideArtTitle
          />
        }
        onClose={close}
      >
        <Actions
          onPick={(label) => {
            // The order matters. If the next sheet were opened directly in this handler, React
            // would batch both updates and the closed state would never render.
            close();
            // The action is recognised by its label, so a new wording in ACTIONS has to be
            // repeated here, or the order sheet gives way to a toast.
            afterSheets(() =>
              label === 'Add to playlist' ? setOpen('order') : toast(label, { icon: 'checkmark' }),
            );
          }}
        />
      </Sheet>
      <OptionSheet
        visible={open === 'order'}
        title="Sort by"
        options={ORDERS}
        selected={[order]}
        onSelect={setOrder}
        onClose={close}
      />
      <OptionSheet
        visible={open === 'years'}
        title="Years"
        options={YEARS}
        selected={years}
        multiple
        onSelect={(year) =>
          setYears((old) => (old.includes(year) ? old.filter((other) => other !== year) : [...old, year]))
        }
        onClose={close}
      />
      <OptionSheet
        visible={open === 'empty'}
        title="Genres"
        options={[]}
        selected={[]}
        onSelect={() => {}}
        onClose={close}
      />
      <Sheet visible={open === 'full'} title="Fixed height" doneLabel="Done" fixedHeight onClose={close} />
    </Section>
  );
}

/**
 * Reports the label of the pressed row and leaves closing to the parent. The first row asks for
 * focus and the last is marked by its index, so ACTIONS can grow without changes here. `flexGrow:
 * 0` keeps the list from stretching beyond the height of its rows.
 */
function Actions({ onPick }: { onPick: (label: string) => void }) {
  const { c } = useTheme();
  const styles = useStyles(makeSheetStyles);
  return (
    <TvScrollView style={{ flexGrow: 0 }} contentContainerStyle={styles.group}>
      {ACTIONS.map(([icon, label], at) => (
        <SheetRow
          key={label}
          accessibilityLabel={label}
          last={at === ACTIONS.length - 1}
          preferredFocus={at === 0}
          onPress={() => onPick(label)}
        >
          <Icon name={icon} size={scaled(iconSize.md)} color={c.text} />
          <Text style={styles.rowText}>{label}</Text>
        </SheetRow>
      ))}
    </TvScrollView>
  );
}
