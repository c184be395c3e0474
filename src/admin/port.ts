/** An administrator can open the server's dashboard. */
export const adminSupported: boolean = false;
export const openAdmin = (_serverId: string): void => {};
