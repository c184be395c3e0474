import { FontDisplay, loadAsync } from 'expo-font';
import { create } from 'zustand';
import outlined from '../../assets/icons.ttf';
import bold from '../../assets/icons-bold.ttf';
import filled from '../../assets/icons-filled.ttf';

const useReady = create(() => false);

const source = (uri: number) => ({ uri, display: FontDisplay.BLOCK });

export const iconFonts: Promise<unknown> = loadAsync({
  icons: source(outlined),
  'icons-bold': source(bold),
  'icons-filled': source(filled),
})
  // A font that is only late still comes: the icons must not stay hidden for it.
  .catch(() => {})
  .then(() => useReady.setState(true, true));

export const useIconFonts = (): boolean => useReady();
