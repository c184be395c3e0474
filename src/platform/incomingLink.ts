/** A link that the browser's address hands to the app. A device's own links go to the router. */
export const takeIncomingLink = (): string | null => null;
