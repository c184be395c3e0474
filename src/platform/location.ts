import * as Location from 'expo-location';

/** Android tells the Wi-Fi's name only to apps that may know the location. */
export async function askLocationPermission(): Promise<boolean> {
  try {
    return (await Location.requestForegroundPermissionsAsync()).granted;
  } catch {
    return false;
  }
}
