/** What a hotel's sign-in page or a proxy answers in the server's place. */
const NO_SOUND = /^(text\/|application\/json)/;

/** The first bytes of an answer; null when it fails or takes too long. */
export async function fetchPcm(
  url: string,
  { maxBytes, timeoutMs }: { maxBytes: number; timeoutMs: number },
): Promise<Uint8Array | null> {
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), timeoutMs);
  try {
    const answer = await fetch(url, { signal: abort.signal });
    if (!answer.ok || !answer.body || NO_SOUND.test(answer.headers.get('Content-Type') ?? '')) return null;
    const reader = answer.body.getReader();
    const bytes = new Uint8Array(maxBytes);
    let size = 0;
    while (size < maxBytes) {
      const { done, value } = await reader.read();
      if (done) break;
      bytes.set(value.subarray(0, maxBytes - size), size);
      size = Math.min(maxBytes, size + value.length);
    }
    return bytes.subarray(0, size);
  } catch {
    return null;
  } finally {
    clearTimeout(timer);
    abort.abort();
  }
}
