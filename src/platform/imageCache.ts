import { Image } from 'expo-image';

export function clearImageMemory(): void {
  Image.clearMemoryCache().catch(() => {});
}

/** Forgets the pictures kept on the device, too. */
export async function clearImages(): Promise<void> {
  await Promise.allSettled([Image.clearDiskCache(), Image.clearMemoryCache()]);
}
