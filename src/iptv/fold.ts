const MARKS = /[\u0300-\u036f]+/g;
/** Its letters have no accents. To ask for them costs a device much: it hands each text to Java. */
const isAscii = (text: string) => !/[^ -~]/.test(text);
/** White space, and the punctuation and symbols of ASCII, Latin-1 and general punctuation. */
const SEPARATORS = /[\s\u0021-\u002f\u003a-\u0040\u005b-\u0060\u007b-\u007e\u00a0-\u00bf\u2000-\u206f]+/g;

/** Letters and digits without case, accents and punctuation: what every search of Live TV compares. */
export function foldText(text: string): string {
  const lower = text.toLowerCase();
  const letters = isAscii(lower) ? lower : lower.normalize('NFD').replace(MARKS, '');
  return letters.replace(SEPARATORS, ' ').trim();
}

export const wordsOf = (query: string): string[] => foldText(query).split(' ').filter(Boolean);
