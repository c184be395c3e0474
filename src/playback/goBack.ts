import { router } from 'expo-router';
import { useSessionStore } from '@/accounts/session';

/** Leaves a player's screen, also where it was opened by a link and no page lies beneath. */
export function goBack(): void {
  if (router.canGoBack()) router.back();
  else router.replace(useSessionStore.getState().session ? '/' : '/sign-in');
}
