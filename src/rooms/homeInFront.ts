import { useIsFocused } from 'expo-router';
import { useAppActive } from '@/platform/appState';
import { pastLobby, useTogetherStore } from '@/together/store';

/** Home is looked at by somebody who is in no session and has no sheet open. */
export function useLooksOut(): boolean {
  const isFocused = useIsFocused();
  const isActive = useAppActive();
  const isFree = useTogetherStore((state) => !pastLobby(state) && !state.sheet.open);
  return isFocused && isActive && isFree;
}
