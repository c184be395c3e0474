import { filesSupported, move, openFile, readPieces, readText, remove, writeText } from '@/platform/files';
import { placeOf } from './store';
import { createPauses, textChunks } from './transport';

const pathOf = (id: string, name = '') => `iptv/${placeOf(id)}/${name}`;

/** Writing and removing go one after the other for each provider: what was removed doesn't come back. */
const turns = new Map<string, Promise<void>>();
function inTurn(id: string, work: () => Promise<void>): Promise<void> {
  const place = placeOf(id);
  const turn = (turns.get(place) ?? Promise.resolve()).then(work);
  const settled = turn.catch(() => {});
  turns.set(place, settled);
  void settled.then(() => {
    if (turns.get(place) === settled) turns.delete(place);
  });
  return turn;
}

/** The last one of each provider. */
const removals = new Map<string, Promise<void>>();

async function writePieces(path: string, texts: Iterable<string>): Promise<void> {
  const fresh = `${path}.new`;
  await remove(fresh);
  const file = await openFile(fresh);
  try {
    const encoder = new TextEncoder();
    const pause = createPauses();
    let at = 0;
    for (const text of texts) {
      const bytes = encoder.encode(text);
      await file.write(at, bytes);
      at += bytes.length;
      await pause();
    }
  } finally {
    await file.close();
  }
  await move(fresh, path);
}

/** The lists and guides of each provider, in a folder of its own. */
export const iptvFiles = {
  /** Do they outlive the app's run? */
  persistent: (): boolean => filesSupported(),
  /** Null when there is none. */
  read: (id: string, name: string): Promise<string | null> => readText(pathOf(id, name)).catch(() => null),
  write(id: string, name: string, text: string): Promise<void> {
    const path = pathOf(id, name);
    return inTurn(id, () => writeText(path, text));
  },
  /** For long files. Without one, nothing comes. */
  async *pieces(id: string, name: string): AsyncGenerator<string> {
    const path = pathOf(id, name);
    // What is to go doesn't show once more.
    await removals.get(placeOf(id));
    try {
      yield* textChunks(readPieces(path));
    } catch {
      // the reader finds that the end is missing
    }
  },
  /** The file has either its old content or all of the new one. */
  writePieces(id: string, name: string, texts: Iterable<string>): Promise<void> {
    const path = pathOf(id, name);
    return inTurn(id, () => writePieces(path, texts));
  },
  /** One file, or all that is there. Never fails. */
  remove(id: string, name?: string): Promise<void> {
    const path = pathOf(id, name);
    const removal = inTurn(id, () => remove(path).catch(() => {}));
    removals.set(placeOf(id), removal);
    return removal;
  },
};
