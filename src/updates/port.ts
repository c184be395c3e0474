// The app can't update itself yet.

/** Look for a new version now and then, from the first call on. */
export const startUpdateChecks = (): void => {};
export const startOtaChecks = (): void => {};
