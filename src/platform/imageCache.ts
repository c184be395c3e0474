import { Image } from 'expo-image';

export function clearImageMemory(): void {
  Image.clearMemoryCache().catch(() => {});
}
