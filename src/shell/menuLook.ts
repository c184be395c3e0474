import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ComponentProps, ReactNode } from 'react';
import { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import type { Pressable } from '@/platform/tv';
import type { IconName } from '@/ui/icon';

/** From 0, the rail, to 1, the open menu. */
type Progress = { progress: SharedValue<number> };

/** What a part of the menu does, and what a screen reader says of it. */
type Press = ComponentProps<typeof Pressable>;

export type MenuEntryProps = Progress & {
  press: Press;
  label: string;
  icon: IconName;
  /** The menu is wide: labels are drawn. */
  open: boolean;
  selected: boolean;
  focused: boolean;
};

export type NowPlayingEntryProps = Progress & {
  item: BaseItemDto;
  playing: boolean;
  open: boolean;
  /** Which of its two parts has the focus. */
  cover: boolean;
  toggle: boolean;
  coverPress: Press;
  togglePress: Press;
};

export const useFade = (progress: SharedValue<number>) =>
  useAnimatedStyle(() => ({ opacity: progress.get() }));

/** How one of the two TV looks draws the menu. */
export type MenuLook = {
  railWidth: number;
  menuWidth: number;
  Backdrop(props: Progress & { open: boolean }): ReactNode;
  Entries(props: { children: ReactNode; bottom: ReactNode }): ReactNode;
  MenuEntry(props: MenuEntryProps): ReactNode;
  NowPlayingEntry(props: NowPlayingEntryProps): ReactNode;
};
