import { quorvaneAndroid } from './nativeModules';

/**
 * What this device can decode, as its native side tells it: codec name to {hardware, software, maxLevel, tenBit,
 * maxWidth, maxHeight}, beside "hdr" (list of formats). Null when it doesn't tell; may throw.
 */
export const readDecoders = (): unknown => quorvaneAndroid?.decoders() ?? null;
