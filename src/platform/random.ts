import { getRandomValues } from 'expo-crypto';

/** Fills the buffer from the cryptographic random source and returns it. */
export const fillRandom = <T extends Uint8Array>(bytes: T): T => getRandomValues(bytes);
