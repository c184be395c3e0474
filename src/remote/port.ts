/** Other players of the account can be controlled from here. */
export const remoteSupported: boolean = false;
