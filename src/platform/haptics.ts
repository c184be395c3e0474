import * as Haptics from 'expo-haptics';

export type Haptic = 'light' | 'medium' | 'success' | 'selection';

export function haptic(kind: Haptic): void {
  const done =
    kind === 'success'
      ? Haptics.notificationAsync(Haptics.NotificationFeedbackType.Success)
      : kind === 'selection'
        ? Haptics.selectionAsync()
        : Haptics.impactAsync(
            kind === 'medium' ? Haptics.ImpactFeedbackStyle.Medium : Haptics.ImpactFeedbackStyle.Light,
          );
  done.catch(() => {});
}
