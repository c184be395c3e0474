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
