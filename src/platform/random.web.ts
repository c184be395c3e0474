export const fillRandom = <T extends Uint8Array>(bytes: T): T =>
  crypto.getRandomValues(bytes as Uint8Array<ArrayBuffer>) as Uint8Array as T;
