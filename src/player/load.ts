/** The video player with its screen: what two parts loaded on demand share would be loaded at the start. */
export const loadPlayer = () => import('./playerScreen');
