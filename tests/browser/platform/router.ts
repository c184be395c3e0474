/**
 * Takes the place of `expo-router` in the bundle; there is nowhere to go back to.
 */
export const router = { canGoBack: () => false, back() {}, setParams() {} };
