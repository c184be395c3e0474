export const mustAskForNotifications = (): boolean => false;
export const mayNotify = (): Promise<boolean> => Promise.resolve(false);
export const requestNotifications = (): Promise<void> => Promise.resolve();
