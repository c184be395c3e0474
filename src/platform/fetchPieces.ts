import { randomUUID } from 'expo-crypto';
import { File, Paths } from 'expo-file-system';
import { piecesOf } from './filePieces';

export type PiecesRequest = {
  headers: Record<string, string>;
  signal: AbortSignal;
  /** How much of the answer has come so far. */
  onBytes: (count: number) => void;
};

/**
 * A long answer, piece by piece. It is stored before it is read: coming faster than that, it would fill the memory.
 * A status that is no success fails with "HTTP" and its number.
 */
export async function* fetchPieces(
  url: string,
  { headers, signal, onBytes }: PiecesRequest,
): AsyncGenerator<Uint8Array> {
  const file = new File(Paths.cache, `iptv-${randomUUID()}.tmp`);
  const stopped = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(new Error('The request was stopped.')));
  });
  // Every request ends with its signal, also one that nobody waits for any more.
  stopped.catch(() => {});
  try {
    const onProgress = ({ bytesWritten }: { bytesWritten: number }) => onBytes(bytesWritten);
    const task = File.createDownloadTask(url, file, { headers, signal, onProgress });
    await Promise.race([task.downloadAsync(), stopped]);
    onBytes(file.size);
    yield* piecesOf(file);
  } finally {
    try {
      file.delete();
    } catch {
      // It never came to be, or the system will clear it away.
    }
  }
}
