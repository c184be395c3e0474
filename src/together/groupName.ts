// All that a server keeps of a group is its name. A group that is made anew says in it, by letters that show nowhere,
// which one it goes on with: others may have the same name.

const LETTERS = ['\u200b', '\u200c', '\u200d', '\u2060'];
const DIGITS = 8;
const MARK = new RegExp(`(?:${LETTERS.join('|')}){${DIGITS * 2}}$`);

function markOf(groupId: string): string {
  const digits = groupId.replaceAll('-', '').slice(0, DIGITS);
  return Array.from(digits, (digit) => {
    const value = Number.parseInt(digit, 16);
    return `${LETTERS[value >> 2]}${LETTERS[value & 3]}`;
  }).join('');
}

/** For the group that goes on in place of the lost one. It stays the same however often that happens. */
export const nameAfter = ({ id, name }: { id: string; name: string }): string =>
  MARK.test(name) ? name : name + markOf(id);
