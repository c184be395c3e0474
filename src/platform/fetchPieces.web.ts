import type { PiecesRequest } from './fetchPieces';

/** Here an answer waits until it is read. */
export async function* fetchPieces(
  url: string,
  { headers, signal, onBytes }: PiecesRequest,
): AsyncGenerator<Uint8Array> {
  const answer = await fetch(url, { headers, signal });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const reader = answer.body?.getReader();
  let count = 0;
  for (;;) {
    const { done, value } = (await reader?.read()) ?? { done: true };
    if (done || !value) return;
    count += value.length;
    onBytes(count);
    yield value;
  }
}
