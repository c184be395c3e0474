import { create } from 'zustand';
import type { Lyrics } from '@/audio/lyrics';
import { type AudioState, audioState, useAudioStore } from '@/audio/store';
import { haptic } from '@/platform/haptics';
import { playerState, usePlayerStore } from '@/playback/store';

export type Panel = 'none' | 'queue' | 'lyrics';
export type SheetName = 'speed' | 'sleep' | 'chapters' | 'more';

type ScreenState = {
  /** What was asked for; `useShownPanel` tells what there is to show. */
  panel: Panel;
  sheet: SheetName | null;
  /** Two columns. */
  wide: boolean;
  /** The entry of the queue that the keyboard has chosen. */
  selected: string | null;
};

const closed: ScreenState = { panel: 'none', sheet: null, wide: false, selected: null };

/** What the player's screen shows beside the song. It plays no part in what is heard. */
export const useScreen = create<ScreenState>()(() => closed);
export const screenState = useScreen.getState;
export const setScreenState = (change: Partial<ScreenState>) => useScreen.setState(change);

export const forgetScreen = () => useScreen.setState(closed);

/** Shows a panel, or puts it away again. */
export function togglePanel(name: Panel): void {
  setScreenState({ panel: screenState().panel === name ? 'none' : name });
}
export function pressPanel(name: Panel): void {
  haptic('selection');
  togglePanel(name);
}

export const openSheet = (sheet: SheetName) => setScreenState({ sheet });
export const closeSheet = () => setScreenState({ sheet: null });

const lyricsOf = ({ lyrics }: AudioState, songId: string | undefined): Lyrics | null =>
  lyrics?.status === 'ready' && lyrics.itemId === songId ? lyrics.lyrics : null;

export const hasLyrics = (): boolean => lyricsOf(audioState(), playerState().now?.item.Id) !== null;

/** Those of the song that plays, once they are there. */
export function useLyrics(): Lyrics | null {
  const song = usePlayerStore(({ now }) => now?.item.Id);
  return useAudioStore((state) => lyricsOf(state, song));
}

/** A song without lyrics leaves their place to the cover. Two columns have room for the queue beside it. */
const shownOf = ({ panel, wide }: ScreenState, lyrics: boolean): Panel => {
  const shown = panel === 'lyrics' && !lyrics ? 'none' : panel;
  return shown === 'none' && wide ? 'queue' : shown;
};

export const shownPanel = (): Panel => shownOf(screenState(), hasLyrics());

export function useShownPanel(): Panel {
  const lyrics = useLyrics() !== null;
  return useScreen((state) => shownOf(state, lyrics));
}
