import { fillRandom } from '@/platform/random';

const NAME_MAX = 64;

/** What a server takes as the name of a user. Empty when nothing of the text can be one. */
export function usernameFor(text: string): string {
  const name = text
    .normalize('NFC')
    // Of a letter's marks some are its vowels, as in Thai. Those of an emoji go with it.
    .replace(/[^\p{L}\p{M}\p{N} _.'@+-]|(?<!\p{L}\p{M}*)\p{M}/gu, '')
    .replace(/ +/g, ' ')
    .trim();
  // Not in the middle of a character that takes two units.
  return name.slice(0, NAME_MAX).replace(/[\ud800-\udbff]$/, '');
}

/** Without symbols that look like others: people read passwords to each other. */
const PASSWORD_ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz23456789';
const PASSWORD_LENGTH = 24;
const MOST_DRAWS = 64;
/** Above it some symbols would come more often than others. */
const FAIR_BYTES = 256 - (256 % PASSWORD_ALPHABET.length);

export type RandomSource = (count: number) => ArrayLike<number>;
const secureRandom: RandomSource = (count) => fillRandom(new Uint8Array(count));

export function makeOneTimePassword(random = secureRandom): string {
  let password = '';
  for (let draw = 0; draw < MOST_DRAWS && password.length < PASSWORD_LENGTH; draw++)
    for (const byte of Array.from(random(2 * PASSWORD_LENGTH)))
      if (byte < FAIR_BYTES) password += PASSWORD_ALPHABET[byte % PASSWORD_ALPHABET.length];
  if (password.length < PASSWORD_LENGTH) throw new Error('The random source does not work.');
  return password.slice(0, PASSWORD_LENGTH);
}
