import { dictionary } from './records';

// Lists, guides and catalogues are up to 40 MB of JSON: written or read at once, they would hold up the screen. Each is
// one JSON text whose last member is the long one, with a line end here and there, where it can be cut.

const PER_LINE = 500;

export type Entries = readonly unknown[] | Readonly<Record<string, unknown>>;
type Part = Record<string, unknown>;

export function* linesOf(head: object, name: string, entries: Entries): Generator<string> {
  const isList = Array.isArray(entries);
  const empty = JSON.stringify({ ...head, [name]: isList ? [] : {} });
  yield `${empty.slice(0, -2)}\n`;
  const all = isList ? entries : Object.entries(entries);
  for (let at = 0; at < all.length; at += PER_LINE) {
    const some = all.slice(at, at + PER_LINE);
    const text = JSON.stringify(isList ? some : Object.fromEntries(some)).slice(1, -1);
    yield at + PER_LINE < all.length ? `${text},\n` : `${text}\n`;
  }
  yield empty.slice(-2);
}

/** The record again and again, each time with some more of its last member. Fails when it is damaged or cut off. */
export async function* partsOf(texts: AsyncIterable<string>): AsyncGenerator<Part> {
  let head: Part | null = null;
  let name = '';
  let end = '';
  let rest = '';
  for await (const text of texts) {
    const lines = text.split('\n');
    lines[0] = rest + lines[0];
    rest = lines.pop() ?? '';
    for (const line of lines) {
      if (head) {
        const entries = line.endsWith(',') ? line.slice(0, -1) : line;
        yield { ...head, [name]: JSON.parse(end === ']}' ? `[${entries}]` : `{${entries}}`) };
        continue;
      }
      end = line.endsWith('[') ? ']}' : '}}';
      head = JSON.parse(line + end) as Part;
      name = Object.keys(head).at(-1) ?? '';
      yield head;
    }
  }
  if (!head || rest !== end) throw new Error('The end is missing.');
}

/** All of it at once. Null when it is damaged, or not there. */
export async function wholeOf(texts: AsyncIterable<string>): Promise<Part | null> {
  const parts: Part[] = [];
  try {
    for await (const part of partsOf(texts)) parts.push(part);
  } catch {
    return null;
  }
  const name = Object.keys(parts[0] ?? {}).at(-1) ?? '';
  const entries = parts.map((part) => part[name]);
  return {
    ...parts[0],
    [name]: Array.isArray(entries[0]) ? entries.flat() : dictionary(...(entries as Part[])),
  };
}
