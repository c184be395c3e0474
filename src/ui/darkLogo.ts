import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';

const DIGITS = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz#$%*+,-.:;=?@[]^_{|}~';
const DARK = 20;

/** A blurhash begins with its length, its contrast and, in four digits, the mean colour. */
function meanColour(blurhash: string): number[] {
  const value = [...blurhash.slice(2, 6)].reduce((sum, digit) => sum * 83 + DIGITS.indexOf(digit), 0);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

/** Black letters can't be read on a dark page. */
export function isDarkLogo({ ImageBlurHashes: hashes }: BaseItemDto, tag: string): boolean {
  const hash = hashes?.Logo?.[tag];
  return !!hash && hash.length > 5 && meanColour(hash).every((part) => part < DARK);
}
