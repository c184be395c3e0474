/** The video player with its screen: what two parts loaded on demand share would be loaded at the start. */
export async function loadPlayer() {
  loaded = await import('./playerScreen');
  return loaded;
}

let loaded: typeof import('./playerScreen') | null = null;
/** Null until it has come. */
export const loadedPlayer = () => loaded;
