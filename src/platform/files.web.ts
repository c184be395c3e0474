import type { OpenFile } from './files';
import { pathNames } from './storedPath';
import { FOLDER, orderAnswer } from './web/fileOrders';
import { fileAt, folderAt } from './web/folder';

// The origin's private file system; it needs https or localhost.

const folderOf = (names: string[], create = false) => folderAt([FOLDER, ...names], create);
const handleOf = (path: string, create = false) => fileAt([FOLDER, ...pathNames(path)], create);

const contentOf = (path: string) =>
  handleOf(path).then(
    (handle) => handle.getFile(),
    () => null,
  );

export const filesSupported = (): boolean => !!navigator.storage?.getDirectory;

/** The service worker gives each stored file an address. */
export const filesReady: Promise<void> = (async () => {
  if (!navigator.serviceWorker || !filesSupported()) return;
  await navigator.serviceWorker.register('/localFiles.sw.js');
})().catch(() => {});

export const fileAddress = (path: string): string =>
  `${location.origin}/local/${[FOLDER, ...pathNames(path)].map(encodeURIComponent).join('/')}`;

export const readText = async (path: string): Promise<string | null> =>
  (await contentOf(path))?.text() ?? null;

/** What is written lies in a copy until it is closed. */
async function writeWhole(path: string, content: string | Uint8Array): Promise<void> {
  const writer = await (await handleOf(path, true)).createWritable();
  await writer.write(content as string | Uint8Array<ArrayBuffer>);
  await writer.close();
}
export const writeText = (path: string, text: string): Promise<void> => writeWhole(path, text);
export const writeBytes = (path: string, bytes: Uint8Array): Promise<void> => writeWhole(path, bytes);

export async function remove(path: string): Promise<void> {
  const names = pathNames(path);
  try {
    const folder = await folderOf(names.slice(0, -1));
    await folder.removeEntry(names.at(-1) ?? '', { recursive: true });
  } catch {
    // Gone, or in use.
  }
}

export async function move(from: string, to: string): Promise<void> {
  const names = pathNames(to);
  const folder = await folderOf(names.slice(0, -1), true);
  // Not yet in TypeScript's list.
  const file = (await handleOf(from)) as FileSystemFileHandle & {
    move(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
  };
  await file.move(folder, names.at(-1) ?? '');
}

export const sizeOf = async (path: string): Promise<number> => (await contentOf(path))?.size ?? 0;

export async function namesIn(path: string): Promise<{ folders: string[]; files: string[] }> {
  const found = { folders: [] as string[], files: [] as string[] };
  const folder = await folderOf(pathNames(path)).catch(() => null);
  if (folder)
    for await (const [name, { kind }] of folder.entries())
      (kind === 'directory' ? found.folders : found.files).push(name);
  return found;
}

let writes = 0;

export async function openFile(path: string): Promise<OpenFile> {
  const handle = await handleOf(path, true);
  const { size } = await handle.getFile();
  return {
    size,
    read: async (at, length) =>
      new Uint8Array(await (await handle.getFile()).slice(at, at + length).arrayBuffer()),
    write(at, bytes) {
      writes += 1;
      const write = writes;
      const names = [FOLDER, ...pathNames(path)];
      return orderAnswer({ write, names, at, bytes }, (it) => 'written' in it && it.written === write);
    },
    async close() {},
  };
}

export async function* readPieces(path: string): AsyncGenerator<Uint8Array> {
  const reader = (await (await handleOf(path)).getFile()).stream().getReader();
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return;
      yield value;
    }
  } finally {
    // Of a file that is gone by now it fails with what its reader has heard already.
    reader.cancel().catch(() => {});
  }
}

/** Of what is used the browser counts too little or, after a transfer that was cut, far too much. */
export async function diskSpace(own: number): Promise<{ free: number; total: number } | null> {
  const { quota } = await navigator.storage.estimate();
  return quota ? { free: Math.max(0, quota - own), total: Math.max(quota, own) } : null;
}
