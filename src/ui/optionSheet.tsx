export type ChoiceOption<T extends string | number = string | number> = { value: T; label: string };

export type OptionSheetProps<T extends string | number> = {
  visible: boolean;
  title: string;
  options: readonly ChoiceOption<T>[];
  selected: readonly T[];
  /** Several may be chosen; the sheet stays open after a pick. */
  multiple?: boolean;
  onSelect: (value: T) => void;
  onClose: () => void;
};

export function OptionSheet<T extends string | number>(_props: OptionSheetProps<T>) {
  return null;
}
