import { requireNativeView } from 'expo';
import type { ReactNode } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import { quorvaneNative } from './nativeModules';

/** `key` is named as browsers do: "ArrowLeft", " ", "k", "Escape". */
export type HardwareKey = { key: string; shift: boolean; alt: boolean; repeat: boolean };
export type KeyInputViewProps = {
  enabled?: boolean;
  onKey: (event: HardwareKey) => void;
  /** Only where `reportsRelease`. */
  onKeyUp?: (key: string) => void;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
};

export const hasKeyInput: boolean = quorvaneNative !== null;
/** Does a key that is let go tell so? */
export const reportsRelease: boolean = false;

type NativeProps = Omit<KeyInputViewProps, 'onKey' | 'onKeyUp'> & {
  onHardwareKey: (event: { nativeEvent: HardwareKey }) => void;
};
const NativeKeyInput = hasKeyInput ? requireNativeView<NativeProps>('QuorvaneNative') : null;

/** Hears the keys of a hardware keyboard while it is mounted and enabled. */
export function KeyInputView({ enabled = true, onKey, onKeyUp: _, style, children }: KeyInputViewProps) {
  if (!NativeKeyInput) return <View style={style}>{children}</View>;
  return (
    <NativeKeyInput enabled={enabled} style={style} onHardwareKey={(event) => onKey(event.nativeEvent)}>
      {children}
    </NativeKeyInput>
  );
}
