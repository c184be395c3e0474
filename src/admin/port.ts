/** An administrator can open the server's dashboard. */
export const adminSupported: boolean = false;
