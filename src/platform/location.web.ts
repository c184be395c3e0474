export const askLocationPermission = async (): Promise<boolean> => false;
