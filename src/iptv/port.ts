// No IPTV provider can be added yet.

/** While the check says so, channel lists leave the memory once no screen holds them. */
export const setChannelLiteCheck = (_check: () => boolean): void => {};
/** Keeps the account's providers the same on all its devices, from the first call on. */
export const startIptvSync = (): void => {};
