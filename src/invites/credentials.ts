import { fillRandom } from '@/platform/random';

const NAME_MAX = 64;
/**
 * Servers refuse letters of two units and the marks that stand beside their letter, as some vowels of Hindi do. What nobody
 * sees would let a name pose as another. A mark without a letter was an emoji's.
 */
const NOT_IN_NAMES =
  /[^\p{L}\p{Mn}\p{Nd} _.'@+-]|[\p{Default_Ignorable_Code_Point}\u{10000}-\u{10ffff}]|(?<!\p{L}\p{M}*)\p{Mn}/gu;

/** What a server takes as the name of a user. Empty when nothing of the text can be one. */
export const usernameFor = (text: string): string =>
  text.normalize('NFC').replace(NOT_IN_NAMES, '').replace(/ +/g, ' ').trim().slice(0, NAME_MAX).trim();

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
