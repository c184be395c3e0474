/** Providers follow the user to other devices: asks for what changed there. */
export const syncSoon = (): void => {};

/** An administrator can share a provider with the server's other users. */
export const sharingSupported: boolean = false;
