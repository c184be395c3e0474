const LONGEST_NAME = 100;

/** What somebody else calls himself or a title: short, in one line, and without marks that turn the words around it. */
export const inOneLine = (text: string, most = LONGEST_NAME): string =>
  clip(text.replace(/[\s\u202a-\u202e\u2066-\u2069]+/g, ' ').trim(), most);

/** At most so many characters of a text, and never half an emoji: such a text can't be sent. */
export function clip(text: string, most = Number.POSITIVE_INFINITY): string {
  let clipped = '';
  for (const letter of text) {
    const isHalf = letter.length === 1 && letter >= '\ud800' && letter <= '\udfff';
    if (clipped.length + letter.length > most) break;
    clipped += isHalf ? '\ufffd' : letter;
  }
  return clipped;
}
