import { useState } from 'react';
import { View } from 'react-native';
import type { IconName } from './icon';
import { type ChoiceOption, OptionSheet } from './optionSheet';
import { Checkmark, SettingsRow, SettingsSwitch } from './settingsRows';

type RowProps = { icon: IconName; label: string; last?: boolean };

/** A setting that is on or off. */
export function SwitchRow({
  value,
  onChange,
  ...row
}: RowProps & { value: boolean; onChange: (value: boolean) => void; disabled?: boolean }) {
  return (
    <SettingsRow
      {...row}
      role="switch"
      checked={value}
      trailing={
        <SettingsSwitch value={value} onChange={onChange} label={row.label} disabled={row.disabled} />
      }
      onPress={() => onChange(!value)}
    />
  );
}

type CheckRowProps = RowProps & {
  value?: string;
  detail?: string;
  checked: boolean;
  /** Others may be chosen beside it. */
  multiple?: boolean;
  onPress: () => void;
};

/** A choice on the page itself, with a checkmark while it is in force. */
export function CheckRow({ multiple = false, checked, ...row }: CheckRowProps) {
  return (
    <SettingsRow
      {...row}
      role={multiple ? 'checkbox' : 'radio'}
      checked={checked}
      trailing={checked ? <Checkmark /> : <View />}
    />
  );
}

type ChoiceRowProps<T extends string | number> = RowProps & {
  /** Of the sheet; the row's label by itself. */
  title?: string;
  options: readonly ChoiceOption<T>[];
  selected: T;
  /** What the row says of the choice; by itself the option's label. */
  value?: string;
  onSelect: (value: T) => void;
};

/** A setting with several choices, which come up in a sheet. */
export function ChoiceRow<T extends string | number>({
  title,
  options,
  selected,
  value,
  onSelect,
  ...row
}: ChoiceRowProps<T>) {
  // A page has dozens of these rows: the sheet is there from its first opening on.
  const [open, setOpen] = useState<boolean | null>(null);
  const chosen = options.find((option) => option.value === selected);
  return (
    <>
      <SettingsRow {...row} value={value ?? chosen?.label} onPress={() => setOpen(true)} />
      {open !== null && (
        <OptionSheet
          visible={open}
          title={title ?? row.label}
          options={options}
          selected={[selected]}
          onSelect={onSelect}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}
