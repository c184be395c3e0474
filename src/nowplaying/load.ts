/** All that plays music, and its screens. They come together: what two parts loaded on demand share would be loaded at the start. */
export const loadPlayer = () => import('./player');
