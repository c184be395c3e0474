/** What floors above lend to Live TV. */
type Host = {
  /** Notes something in the diagnostic log. */
  diag(area: string, event: string, data: Record<string, unknown>): void;
  /** Forgets the sound and subtitles that the user chose for a provider's channels and titles. */
  forgetTracks(providerId: string): void;
};

export let host: Host = { diag: () => {}, forgetTracks: () => {} };
export const connectIptv = (given: Host): void => {
  host = given;
};
