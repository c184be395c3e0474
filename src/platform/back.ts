import { BackHandler } from 'react-native';

/** Handlers are asked newest first; the first that answers true has used the press. */
export function onBackPress(handler: () => boolean): () => void {
  const subscription = BackHandler.addEventListener('hardwareBackPress', handler);
  return () => subscription.remove();
}
