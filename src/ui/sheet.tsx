import type { ReactNode } from 'react';
import type { AccessibilityRole } from 'react-native';
import { View } from 'react-native';
import { createStyles } from '@/theme/theme';

export { afterSheets } from './sheetRules';

export type SheetProps = {
  visible: boolean;
  title?: string | null;
  subtitle?: string;
  /** Drawn left of the titles, such as an item's picture. */
  art?: ReactNode;
  /** Every way of dismissing the sheet calls this; the owner then clears `visible`. */
  onClose: () => void;
  doneLabel?: string;
  fixedHeight?: boolean;
  children?: ReactNode;
};

export function Sheet(_props: SheetProps) {
  return null;
}

export type SheetRowProps = {
  children: ReactNode;
  onPress: () => void;
  last?: boolean;
  accessibilityLabel: string;
  accessibilityRole?: AccessibilityRole;
  checked?: boolean;
  preferredFocus?: boolean;
};

export function SheetRow({ children }: SheetRowProps) {
  return <View>{children}</View>;
}

/** Styles for what stands in a sheet: the card of a list and the label of a row. */
export const makeSheetStyles = createStyles(() => ({ group: {}, rowText: {} }));

export function useTopHost(_kind: string): boolean {
  return true;
}
