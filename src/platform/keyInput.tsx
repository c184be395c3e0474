import { requireNativeView, requireOptionalNativeModule } from 'expo';
import type { ReactNode } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import { isTV } from './device';

/** `key` is named as browsers do: "ArrowLeft", " ", "k", "Escape". */
export type HardwareKey = { key: string; shift: boolean; alt: boolean; repeat: boolean };
export type KeyInputViewProps = {
  enabled?: boolean;
  onKey: (event: HardwareKey) => void;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
};

/** On a TV the remote's keys would come here, and its focus would stand still. */
const hasKeyInput = !isTV && requireOptionalNativeModule('QuorvaneNative') !== null;

type NativeProps = Omit<KeyInputViewProps, 'onKey'> & {
  onHardwareKey: (event: { nativeEvent: HardwareKey }) => void;
};
const NativeKeyInput = hasKeyInput ? requireNativeView<NativeProps>('QuorvaneNative') : null;

/** Hears the keys of a hardware keyboard while it is mounted and enabled. */
export function KeyInputView({ enabled = true, onKey, style, children }: KeyInputViewProps) {
  if (!NativeKeyInput) return <View style={style}>{children}</View>;
  return (
    <NativeKeyInput enabled={enabled} style={style} onHardwareKey={(event) => onKey(event.nativeEvent)}>
      {children}
    </NativeKeyInput>
  );
}
