import { Keyboard } from 'react-native';

/** Follows the on-screen keyboard; `screenY` is the top edge of its final place, in screen coordinates. */
export function onKeyboard(listener: { shown(screenY: number): void; hidden(): void }): () => void {
  const subscriptions = [
    Keyboard.addListener('keyboardDidShow', (event) => listener.shown(event.endCoordinates.screenY)),
    Keyboard.addListener('keyboardDidHide', () => listener.hidden()),
  ];
  return () => {
    for (const subscription of subscriptions) subscription.remove();
  };
}
