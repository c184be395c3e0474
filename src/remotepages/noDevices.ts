/** What is said where there is no player to control. */
export const NO_DEVICES = {
  icon: 'iphone',
  title: 'No other devices',
  message:
    'Open Jellyfin on a TV, computer or phone with this account. It shows here when it can be controlled.',
} as const;
