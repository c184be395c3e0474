/** Letters that are no others with a mark. The server knows the capital Æ, Ø and Œ as themselves only, even after it made them small. */
const LETTERS: Record<string, string> = { æ: 'ae', ø: 'o', œ: 'oe', ł: 'l', Ł: 'l', đ: 'd', Đ: 'd', ı: 'i' };

/**
 * How the server compares names, and what it looks for. So "øst" isn't found in "Øst", though "Øst" is, and "smørrebrød"
 * in "Smørrebrød".
 */
export const plain = (text: string) =>
  text
    .replace(/[æøœłŁđĐı]/g, (letter) => LETTERS[letter] ?? letter)
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase();

/** Without regard to letter case, as the server's database knows it: of plain letters only. "Gérard" finds no "Gérard". */
export const holdsPlain = (name: string, text: string) =>
  name.replace(/[a-z]/g, (letter) => letter.toUpperCase()).includes(text.toUpperCase());

/** Whether a name holds the text searched for, in which "%" stands for anything. */
export const holds = (name: string, text: string) => {
  const parts = plain(text).split('%');
  const whole = plain(name);
  let from = 0;
  for (const part of parts) {
    const at = whole.indexOf(part, from);
    if (at < 0) return false;
    from = at + part.length;
  }
  return true;
};

/** The key that lists are ordered by: no articles, no marks, numbers in numeric order. */
export const sortNameOf = (name: string) => {
  let text = name.trim().toLowerCase();
  for (const word of ['the', 'a', 'an']) {
    if (text.startsWith(`${word} `)) text = text.slice(word.length + 1);
    text = text.replaceAll(` ${word} `, ' ');
    if (text.endsWith(` ${word}`)) text = text.slice(0, -word.length - 1);
  }
  return plain(
    text
      .replace(/[,&\-{}']/g, '')
      .replace(/[.+%]/g, ' ')
      .replace(/\d+/g, (digits) => digits.padStart(10, '0')),
  );
};

const pad = (value: number | undefined) => String(value ?? 0).padStart(4, '0');
/** Songs are ordered by disc, track, title; episodes by season, episode, title. */
export const numberedSortName = (outer: number | undefined, inner: number | undefined, name: string) =>
  `${pad(outer)} - ${pad(inner)} - ${name}`;
