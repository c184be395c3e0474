// How a download goes on from the bytes that are there already.

export type Headers = Readonly<Record<string, string>>;

/** What an earlier try learned of the file. */
export type ResumeHint = { expectedBytes: number | null; validator: string | null };

export type RangeAnswer =
  /** The rest of the very file that was begun. */
  | { kind: 'append'; total: number }
  /** A file from its first byte. */
  | { kind: 'whole' }
  /** Bytes that don't go on where the others end. */
  | { kind: 'mismatch' };

function headerValue(headers: Headers, name: string): string | null {
  const found = Object.entries(headers).find(
    ([key, value]) => value && key.toLowerCase() === name.toLowerCase(),
  );
  return found?.[1] ?? null;
}

/** By which the server knows its file again. A weak ETag only says that it looks the same. */
export function validatorOf(headers: Headers): string | null {
  const tag = headerValue(headers, 'ETag');
  return tag && !tag.startsWith('W/') ? tag : headerValue(headers, 'Last-Modified');
}

export const rangeHeaders = (headers: Headers, offset: number, validator: string | null): Headers => ({
  ...headers,
  Range: `bytes=${offset}-`,
  ...(validator && { 'If-Range': validator }),
});

function parseContentRange(text: string | null): { start: number; total: number | null } | null {
  const [, start, total] = /^\s*bytes\s+(\d+)-\d+\/(\d+|\*)\s*$/i.exec(text ?? '') ?? [];
  return start && total ? { start: Number(start), total: total === '*' ? null : Number(total) } : null;
}

export const lengthOf = (headers: Headers): number | null =>
  Number(headerValue(headers, 'Content-Length')) || null;

/** Films and songs never come as one of these: somebody else answered, such as a hotel that wants a room number first. */
export const isNoMedia = (headers: Headers): boolean =>
  /\b(html|json)\b/i.test(headerValue(headers, 'Content-Type') ?? '');

/**
 * Browsers show a page the length of another server's answer, but its range only if that server lets them: with the total
 * known, the length says as much.
 */
export function rangeAnswer(
  { status, headers }: { status: number; headers: Headers },
  offset: number,
  expected: number | null,
): RangeAnswer {
  if (status !== 206) return { kind: 'whole' };
  const text = headerValue(headers, 'Content-Range');
  const length = lengthOf(headers);
  const range = text ? parseContentRange(text) : length ? { start: offset, total: offset + length } : null;
  const total = range?.total || expected;
  const goesOn =
    range && range.start === offset && total && total > offset && (!expected || total === expected);
  // Without either the range or a total to check the length by, nobody knows where these bytes belong.
  return goesOn && (text || expected) ? { kind: 'append', total } : { kind: 'mismatch' };
}
