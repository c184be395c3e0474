import { create } from 'zustand';

/** Whether Live TV has been loaded. */
export const useLiveTvLoaded = create(() => false);

/** Live TV and its providers. They come together: what two parts loaded on demand share would be loaded at the start. */
export async function loadLiveTv() {
  const loaded = await import('./all');
  useLiveTvLoaded.setState(true, true);
  return loaded;
}
