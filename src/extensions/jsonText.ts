const texts = new WeakMap<object, string>();

/**
 * The JSON text of records that are replaced and never changed in place. What lies `depth` levels down, such as a long
 * manifest, is written out once and not at each change around it.
 */
export function jsonText(value: unknown, depth: number): string {
  const pieces: string[] = [];
  write(value, depth, pieces);
  return pieces.join('');
}

function write(value: unknown, depth: number, pieces: string[]): void {
  if (typeof value !== 'object' || value === null) {
    pieces.push(JSON.stringify(value) ?? 'null');
  } else if (!depth) {
    const text = texts.get(value) ?? JSON.stringify(value);
    texts.set(value, text);
    pieces.push(text);
  } else if (Array.isArray(value)) {
    value.forEach((entry, at) => {
      pieces.push(at ? ',' : '[');
      write(entry, depth - 1, pieces);
    });
    pieces.push(value.length ? ']' : '[]');
  } else {
    let mark = '{';
    for (const [name, member] of Object.entries(value)) {
      if (member === undefined) continue;
      pieces.push(mark, JSON.stringify(name), ':');
      write(member, depth - 1, pieces);
      mark = ',';
    }
    pieces.push(mark === '{' ? '{}' : '}');
  }
}
