/** What floors above lend to extensions. */
type Host = {
  toast(text: string, icon: 'checkmark' | 'exclamationmark.triangle' | 'arrow.down.circle'): void;
  /** Opens the page that shows what an extension wants, and asks for the user's consent. */
  openConsent(): void;
};

export let host: Host = { toast: () => {}, openConsent: () => {} };
export const connectExtensions = (given: Host): void => {
  host = given;
};

/** What a failure says for itself, if it says anything. */
export const messageOf = (failure: unknown, otherwise: string): string =>
  (failure instanceof Error && failure.message) || otherwise;
