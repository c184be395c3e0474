import { Directory, File, FileMode, Paths } from 'expo-file-system';
import { piecesOf } from './filePieces';
import { quorvaneAndroid } from './nativeModules';
import { pathNames } from './storedPath';

// The app's own files. Every path is one below its documents folder; none can lead out of it.

const fileAt = (path: string) => new File(Paths.document, ...pathNames(path));
const folderAt = (path: string) => new Directory(Paths.document, ...pathNames(path));

function makeFolderFor(path: string): void {
  new Directory(Paths.document, ...pathNames(path).slice(0, -1)).create({
    intermediates: true,
    idempotent: true,
  });
}

/** Resolved once files can be asked for their addresses. */
export const filesReady: Promise<void> = Promise.resolve();
/** Can files be kept here at all? */
export const filesSupported = (): boolean => true;

/** The address under which pictures and players find a stored file. */
export const fileAddress = (path: string): string => fileAt(path).uri;

/** Null when there is no such file, or it can't be read. */
export async function readText(path: string): Promise<string | null> {
  try {
    const file = fileAt(path);
    return file.exists ? await file.text() : null;
  } catch {
    return null;
  }
}

/** Expo's own way deletes the old file before it moves the new one there. */
async function replace(from: string, to: string): Promise<void> {
  if (quorvaneAndroid) await quorvaneAndroid.replaceFile(pathNames(from).join('/'), pathNames(to).join('/'));
  else await fileAt(from).move(fileAt(to), { overwrite: true });
}

/** The file has either its old content or all of the new one, whatever happens meanwhile. */
async function writeWhole(path: string, content: string | Uint8Array): Promise<void> {
  makeFolderFor(path);
  const fresh = `${path}.new`;
  await fileAt(fresh).write(content);
  // On a full device it may write less than that without a word.
  if (typeof content !== 'string' && (await sizeOf(fresh)) < content.length)
    throw new Error('No space left on the device');
  await replace(fresh, path);
}
export const writeText = (path: string, text: string): Promise<void> => writeWhole(path, text);
export const writeBytes = (path: string, bytes: Uint8Array): Promise<void> => writeWhole(path, bytes);

/** A file, or a folder with all that is in it. Never fails. */
export async function remove(path: string): Promise<void> {
  for (const it of [fileAt(path), folderAt(path)]) {
    try {
      if (it.exists) it.delete();
    } catch {
      // Gone, or in use: there is nothing more to do about it.
    }
  }
}

/** Takes the place of a file of that name. */
export async function move(from: string, to: string): Promise<void> {
  makeFolderFor(to);
  await replace(from, to);
}

/** 0 when there is no such file. */
export async function sizeOf(path: string): Promise<number> {
  const file = fileAt(path);
  return file.exists ? (file.size ?? 0) : 0;
}

/** The names of the folders and files in a folder; nothing when there is none. */
export async function namesIn(path: string): Promise<{ folders: string[]; files: string[] }> {
  const folder = folderAt(path);
  const all = folder.exists ? folder.list() : [];
  const names = (kind: typeof Directory | typeof File) =>
    all.filter((it) => it instanceof kind).map(({ name }) => name);
  return { folders: names(Directory), files: names(File) };
}

/** A file opened for reading and writing at any place. */
export type OpenFile = {
  size: number;
  read(at: number, length: number): Promise<Uint8Array>;
  write(at: number, bytes: Uint8Array): Promise<void>;
  close(): Promise<void>;
};

/** Made when it isn't there. */
export async function openFile(path: string): Promise<OpenFile> {
  const file = fileAt(path);
  makeFolderFor(path);
  if (!file.exists) file.create();
  const handle = file.open(FileMode.ReadWrite);
  return {
    size: handle.size ?? 0,
    async read(at, length) {
      handle.offset = at;
      return handle.readBytes(length);
    },
    async write(at, bytes) {
      handle.offset = at;
      handle.writeBytes(bytes);
    },
    async close() {
      handle.close();
    },
  };
}

export async function* readPieces(path: string): AsyncGenerator<Uint8Array> {
  yield* piecesOf(fileAt(path));
}

/** In bytes; null when nobody knows. A browser has to be told what the downloads take. */
export async function diskSpace(_own: number): Promise<{ free: number; total: number } | null> {
  const [free, total] = [Paths.availableDiskSpace, Paths.totalDiskSpace];
  return total > 0 ? { free, total } : null;
}
