import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ReactNode, Ref } from 'react';
import type { View } from 'react-native';
import type { SharedValue } from 'react-native-reanimated';
import type { IconName } from '@/ui/icon';

/** From 0, the rail, to 1, the open menu. */
type Progress = { progress: SharedValue<number> };

export type MenuEntryProps = Progress & {
  pressRef: Ref<View>;
  label: string;
  icon: IconName;
  /** The menu is wide: labels are drawn. */
  open: boolean;
  selected: boolean;
  focused: boolean;
  onPress: () => void;
  onFocus: () => void;
  onBlur: () => void;
};

export type NowPlayingEntryProps = Progress & {
  item: BaseItemDto;
  playing: boolean;
  open: boolean;
  /** Which of its two parts has the focus. */
  cover: boolean;
  toggle: boolean;
  toggleRef: (view: View | null) => void;
  onOpenPlayer: () => void;
  onTogglePlay: () => void;
  onCoverFocus: () => void;
  onToggleFocus: () => void;
  onBlur: () => void;
};

/** How one of the two TV looks draws the menu. */
export type MenuLook = {
  railWidth: number;
  menuWidth: number;
  Backdrop(props: Progress & { open: boolean }): ReactNode;
  Entries(props: { children: ReactNode; bottom: ReactNode }): ReactNode;
  MenuEntry(props: MenuEntryProps): ReactNode;
  NowPlayingEntry(props: NowPlayingEntryProps): ReactNode;
};
