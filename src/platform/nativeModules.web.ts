import type { QuorvaneAndroid } from './nativeModules';

// No browser has it.
export const quorvaneAndroid = null as QuorvaneAndroid | null;
