import { Alert, type AlertButton, type AlertOptions } from 'react-native';
import { holdPageKeys } from './pageKeys';

export type { AlertButton, AlertOptions };

/** Until Android shows the dialog (ms). */
const COMES_WITHIN_MS = 300;

export function showAlert(
  title: string,
  message?: string,
  buttons?: AlertButton[],
  options?: AlertOptions,
): void {
  setTimeout(holdPageKeys(), COMES_WITHIN_MS);
  Alert.alert(title, message, buttons, options);
}
