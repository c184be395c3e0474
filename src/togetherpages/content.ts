import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ComponentType } from 'react';
import type { IconName } from '@/ui/icon';

// The words in which the sheet is told what there is and what can be done. One view draws them all.

export type Press = { title: string; icon?: IconName; onPress(): void };

export type Row = {
  key: string;
  icon: IconName | 'spinner';
  /** A person's first letter stands in place of the icon. */
  person?: string;
  /** Its picture stands in place of the icon. */
  art?: BaseItemDto | null;
  title: string;
  detail?: string | null;
  warns?: boolean;
  /** At its end. */
  button?: Press & { isQuiet?: boolean };
  mark?: IconName;
  /** Small buttons under its texts; the last one is the way on. */
  answers?: readonly Press[];
  /** One of several to choose from. */
  choice?: { isChosen: boolean; isOff?: boolean; choose(): void };
  /** Without `set` it only shows how things are. */
  toggle?: { isOn: boolean; set?(on: boolean): void };
};

/** A picture for the camera of another device, and the same to read. */
export type ScanCode = {
  value: string;
  label: string;
  lines: readonly { name?: string; text: string; spoken?: string }[];
};

export type SheetButton = Press & {
  look: 'primary' | 'tonal' | 'text' | 'back';
  /** Shares its line with the next one. */
  half?: boolean;
  busy?: boolean;
  disabled?: boolean;
};

export type Section = {
  key: string;
  title?: string;
  footer?: string | null;
  /** Shown large, where there is room. */
  picture?: BaseItemDto | null;
  rows?: readonly Row[];
  code?: ScanCode;
  /** For what isn't made of rows, such as a field to type in. */
  draw?: ComponentType;
  buttons?: readonly SheetButton[];
};
