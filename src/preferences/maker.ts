// Settings of the build: where people find its maker.

const SITE = process.env.EXPO_PUBLIC_SITE || 'https://quorvane.example';

export const PRIVACY_PAGE = `${SITE}/privacy`;
export const HELP_PAGE = `${SITE}/support`;
/** Takes problem reports. */
export const CONTACT = process.env.EXPO_PUBLIC_CONTACT || 'support@quorvane.example';
