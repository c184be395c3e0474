import { randomUUID } from 'expo-crypto';
import { File, FileMode, Paths } from 'expo-file-system';
import { piecesOf } from './filePieces';

export type PiecesRequest = {
  headers: Record<string, string>;
  signal: AbortSignal;
  /** How much of the answer has come so far. */
  onBytes: (count: number) => void;
};

const newFile = () => new File(Paths.cache, `answer-${randomUUID()}.tmp`);

/** A status that is no success fails with "HTTP" and its number. */
async function download(url: string, file: File, { headers, signal, onBytes }: PiecesRequest): Promise<void> {
  const stopped = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(new Error('The request was stopped.')));
  });
  // Every request ends with its signal, also one that nobody waits for any more.
  stopped.catch(() => {});
  const onProgress = ({ bytesWritten }: { bytesWritten: number }) => onBytes(bytesWritten);
  const task = File.createDownloadTask(url, file, { headers, signal, onProgress });
  await Promise.race([task.downloadAsync(), stopped]);
  onBytes(file.size);
}

function discard(file: File): void {
  try {
    file.delete();
  } catch {
    // It never came to be, or the system will clear it away.
  }
}

/** A long answer, piece by piece. It is stored before it is read: coming faster than that, it would fill the memory. */
export async function* fetchPieces(url: string, request: PiecesRequest): AsyncGenerator<Uint8Array> {
  const file = newFile();
  try {
    await download(url, file, request);
    yield* piecesOf(file);
  } finally {
    discard(file);
  }
}

/** A long answer out of which any part can be read. It takes up room until it is closed. */
export type StoredAnswer = {
  size: number;
  /** The connection ended before the answer did. */
  isCut: boolean;
  read(at: number, length: number): Promise<Uint8Array>;
  close(): void;
};

export async function fetchStored(url: string, request: PiecesRequest): Promise<StoredAnswer> {
  const file = newFile();
  let isCut = false;
  try {
    await download(url, file, request);
  } catch (failure) {
    isCut = !request.signal.aborted && file.size > 0;
    if (!isCut) {
      discard(file);
      throw failure;
    }
  }
  const handle = file.open(FileMode.ReadOnly);
  return {
    size: file.size,
    isCut,
    async read(at, length) {
      handle.offset = at;
      return handle.readBytes(length);
    },
    close() {
      handle.close();
      discard(file);
    },
  };
}
