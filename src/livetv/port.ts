/** Live TV has no tab of its own on phones: it opens inside Library or Home. */
export const liveTvTab = false;

/** The live channels on Home. */
export const LiveTvHomeRow = (): null => null;
/** The tile among the libraries; null where there is none. */
export const useLiveTvEntry = (): { subtitle: string } | null => null;
