import { type File, FileMode } from 'expo-file-system';

const PIECE_BYTES = 524_288;

/** What is in a file, piece by piece. */
export async function* piecesOf(file: File): AsyncGenerator<Uint8Array> {
  const handle = file.open(FileMode.ReadOnly);
  try {
    for (let piece = handle.readBytes(PIECE_BYTES); piece.length; piece = handle.readBytes(PIECE_BYTES))
      yield piece;
  } finally {
    handle.close();
  }
}
