import type { PiecesRequest, StoredAnswer } from './fetchPieces';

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

/** The browser keeps what is long in a file of its own. */
export async function fetchStored(url: string, request: PiecesRequest): Promise<StoredAnswer> {
  const pieces: BlobPart[] = [];
  let isCut = false;
  try {
    for await (const piece of fetchPieces(url, request)) pieces.push(piece as Uint8Array<ArrayBuffer>);
  } catch (failure) {
    isCut = !request.signal.aborted && pieces.length > 0;
    if (!isCut) throw failure;
  }
  const answer = new Blob(pieces);
  return {
    size: answer.size,
    isCut,
    read: async (at, length) => new Uint8Array(await answer.slice(at, at + length).arrayBuffer()),
    close() {},
  };
}
