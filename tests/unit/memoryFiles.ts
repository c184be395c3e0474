/** Stands in for the files of a device: `vi.mock('@/platform/files', () => import('…/memoryFiles'))`. */
export const disk = { files: new Map<string, string>(), writeMs: 0 };

export const filesSupported = () => true;
export const readText = async (path: string): Promise<string | null> => disk.files.get(path) ?? null;
export async function writeText(path: string, text: string): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, disk.writeMs));
  disk.files.set(path, text);
}
/** A file, or all that is in a folder. */
export async function remove(path: string): Promise<void> {
  for (const name of disk.files.keys())
    if (name === path || name.startsWith(`${path.replace(/\/$/, '')}/`)) disk.files.delete(name);
}
export async function move(from: string, to: string): Promise<void> {
  await writeText(to, disk.files.get(from) ?? '');
  disk.files.delete(from);
}
export const openFile = async (path: string) => ({
  write: async (_at: number, bytes: Uint8Array) => {
    disk.files.set(path, (disk.files.get(path) ?? '') + new TextDecoder().decode(bytes));
  },
  close: async () => {},
});
export async function* readPieces(path: string): AsyncGenerator<Uint8Array> {
  const text = disk.files.get(path);
  if (text === undefined) throw new Error('There is no such file.');
  yield new TextEncoder().encode(text);
}
