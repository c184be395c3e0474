import { encode } from 'blurhash';
import { expect, test } from 'vitest';
import { isDarkLogo } from './darkLogo';

test.each([
  [[0, 0, 0], true],
  [[150, 20, 20], false],
  [[255, 255, 255], false],
])('letters of the colour %j are too dark: %s', (colour, isDark) => {
  const pixels = Uint8ClampedArray.from(Array.from({ length: 16 }, () => [...colour, 255]).flat());
  const hashes = { Logo: { tag: encode(pixels, 4, 4, 2, 2) } };
  expect(isDarkLogo({ ImageBlurHashes: hashes }, 'tag')).toBe(isDark);
});
