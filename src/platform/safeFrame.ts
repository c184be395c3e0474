import { use } from 'react';
import { SafeAreaFrameContext } from 'react-native-safe-area-context';

export type Frame = { width: number; height: number };

/** The size of the area that the app lays itself out in; null where only the window's is known. */
export const useSafeFrame = (): Frame | null => use(SafeAreaFrameContext);
