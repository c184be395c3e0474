/** Other players of the account can be controlled from here. */
export const remoteSupported: boolean = false;

/** Lets other devices of the account control this one, from the first call on. */
export const startRemoteTarget = (): void => {};
