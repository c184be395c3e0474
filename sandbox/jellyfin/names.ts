export const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();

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
export const sortNameOf = (name: string) =>
  plain(name)
    .replace(/[,&\-{}'’]/g, '')
    .replace(/[.+%]/g, ' ')
    .replace(/(^| )(the|a|an)(?= |$)/g, ' ')
    .replace(/\d+/g, (digits) => digits.padStart(10, '0'))
    .replace(/ +/g, ' ')
    .trim();

const pad = (value: number | undefined) => String(value ?? 0).padStart(4, '0');
/** Songs are ordered by disc, track, title; episodes by season, episode, title. */
export const numberedSortName = (outer: number | undefined, inner: number | undefined, name: string) =>
  `${pad(outer)} - ${pad(inner)} - ${name}`;
