import { router, useIsFocused, useNavigation } from 'expo-router';
import { useEffect } from 'react';
import { useSessionStore } from '@/accounts/session';
import { goBack } from '@/navigation/goTo';
import { isPlayerTaken, playerState, setPlayerState, usePlayerStore } from '@/playback/store';
import { nearby } from '@/together/controllers';
import { togetherState } from '@/together/store';
import { videoSession } from '@/video/session';
import { forgetScreen, hideControls } from './screenState';

const SIGN_IN_DELAY_MS = 800;

const signedIn = () => useSessionStore.getState().session !== null;

/** Stops what plays and leaves the player. */
export function closePlayer(): void {
  const { mode, role } = togetherState();
  if (mode === 'nearby' && role === 'guest' && !signedIn()) void nearby().stopAll();
  // At once: the mini player must not show what is being stopped.
  setPlayerState({ presentation: 'hidden' });
  hideControls();
  void videoSession().stop();
  goBack();
}

/** Leaves the player while its title plays on in the mini player. */
export function minimizePlayer(): void {
  if (!signedIn()) return;
  if (isPlayerTaken(playerState())) setPlayerState({ presentation: 'mini' });
  videoSession().refreshLists();
  goBack();
}

/** Tells the store how the player shows, and leaves the screen when nothing is left to watch. */
export function usePresence(): void {
  useEffect(() => {
    setPlayerState({ presentation: 'full' });
    return () => {
      if (playerState().presentation === 'full') {
        const plays = isPlayerTaken(playerState());
        setPlayerState({ presentation: plays ? 'mini' : 'hidden' });
        if (plays) videoSession().refreshLists();
      }
      forgetScreen();
    };
  }, []);

  const navigation = useNavigation();
  useEffect(
    () =>
      usePlayerStore.subscribe(({ now, status }, before) => {
        const isOver = before.now && !now && status === 'idle';
        if (isOver && before.presentation === 'full' && signedIn() && navigation.isFocused()) goBack();
      }),
    [navigation],
  );
  // Opened by a link, or seen again after its title ended behind another page.
  const isFocused = useIsFocused();
  useEffect(() => {
    const isWaited = togetherState().mode !== 'none' || !signedIn();
    if (isFocused && !isPlayerTaken(playerState()) && !isWaited) goBack();
  }, [isFocused]);
  useSignInRedirect();
}

/** Nobody is signed in, and no one nearby brings anything to watch. */
function useSignInRedirect(): void {
  const isSignedIn = useSessionStore(({ session }) => session !== null);
  const isEmpty = usePlayerStore(({ now, status }) => !now && status === 'idle');
  useEffect(() => {
    if (isSignedIn || !isEmpty) return;
    const timer = setTimeout(() => {
      const { now, status } = playerState();
      if (!signedIn() && !now && status === 'idle') router.replace('/sign-in');
    }, SIGN_IN_DELAY_MS);
    return () => clearTimeout(timer);
  }, [isSignedIn, isEmpty]);
}
