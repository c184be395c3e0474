import { useIsFocused } from 'expo-router';
import { useAppActive } from '@/platform/appState';

/** Whether the page is in front, of an app that is in front: nothing is asked again and again otherwise. */
export function useLookedAt(): boolean {
  const isFocused = useIsFocused();
  return useAppActive() && isFocused;
}
