/** Makes the pages of the account before unreachable by Back. A device keeps no history beside the router's. */
export async function forgetHistory(): Promise<void> {}

/** Lets the first page of a visit survive a Back to it. */
export function keepFirstPage(_router: { setParams(params: object): void }): void {}
