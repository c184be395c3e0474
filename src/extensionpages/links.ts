import { router } from 'expo-router';

/** A web page of the extension, over the app's own. */
export const openPanel = (ext: string, panel: string): void =>
  router.push({ pathname: '/extension-panel', params: { ext, panel } });
