/** Live TV has no tab of its own on phones: it opens inside Library or Home. */
export const liveTvTab = false;
