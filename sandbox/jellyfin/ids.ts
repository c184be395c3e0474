import { createHash, randomBytes } from 'node:crypto';

export const md5 = (text: string) => createHash('md5').update(text).digest('hex');
export const randomId = () => randomBytes(16).toString('hex');

/** Ids come with or without dashes and in any case; null for anything else. */
export const readId = (text: string | undefined | null): string | null => {
  const plain = text?.replace(/-/g, '').toLowerCase();
  return plain && /^[0-9a-f]{32}$/.test(plain) ? plain : null;
};

export const dashed = (id: string) =>
  `${id.slice(0, 8)}-${id.slice(8, 12)}-${id.slice(12, 16)}-${id.slice(16, 20)}-${id.slice(20)}`;

/** The server's date text: seven decimals when the milliseconds are 0, else no trailing zeros. */
export const dateText = (ms: number) => {
  const text = new Date(ms).toISOString();
  return ms % 1000 === 0 ? text.replace('.000Z', '.0000000Z') : text.replace(/0*Z$/, 'Z');
};
export const NEVER = '0001-01-01T00:00:00.0000000Z';
