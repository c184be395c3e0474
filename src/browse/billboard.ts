import { create } from 'zustand';

/** What the TV's menu and the pages tell each other. */
export const useTvChrome = create(() => ({
  menuOpen: false,
  /** The tab to show before the navigation has switched to it. */
  shownTab: null as string | null,
  moves: 0,
}));
