import { useIsFocused } from 'expo-router';
import { useEffect } from 'react';
import { currentEntry } from '@/audio/queue';
import { audioSession } from '@/audio/session';
import { loadLyrics } from '@/audio/songDetails';
import { audioState } from '@/audio/store';
import { closeOver, goBack } from '@/navigation/goTo';
import { tabGroupNow, useOpenInTab } from '@/navigation/groups';
import { itemHref } from '@/navigation/openItem';
import { isPlayerTaken, playerState, setPlayerState, usePlayerStore } from '@/playback/store';
import { forgetScreen } from './screen';

/** Leaves the screen; the music plays on. */
export function minimize(): void {
  if (isPlayerTaken(playerState())) setPlayerState({ presentation: 'mini' });
  audioSession().refreshLists();
  goBack();
}

/** The page beneath must be there before another one comes to lie on it. */
const PUSH_AFTER_MS = 50;

export type Target = { Id: string; Name?: string | null; Type: 'MusicAlbum' | 'MusicArtist' };

/** Leaves the screen for an album's or artist's page. */
export function useGoToItem(): (target: Target) => void {
  const open = useOpenInTab();
  return (target) => {
    const group = tabGroupNow('(music)');
    const href = itemHref(group, target);
    minimize();
    if (href) setTimeout(() => open(group, href), PUSH_AFTER_MS);
  };
}

/** Tells the store that the player shows, and closes the screen when nothing plays any more. */
export function usePresence(): void {
  const isFocused = useIsFocused();
  const isOver = usePlayerStore((state) => !isPlayerTaken(state) || state.owner === 'video');
  useEffect(() => {
    setPlayerState({ presentation: 'full' });
    // A queue that was brought back has asked the server for nothing yet.
    const entry = currentEntry(audioState().queue);
    if (entry) void loadLyrics(entry.item);
    return () => {
      const { presentation, owner } = playerState();
      if (presentation === 'full' && owner !== 'video')
        setPlayerState({ presentation: owner ? 'mini' : 'hidden' });
      forgetScreen();
    };
  }, []);
  // What plays instead may be opening its own page right now.
  useEffect(() => {
    if (isOver && isFocused) closeOver('now-playing');
  }, [isOver, isFocused]);
}
