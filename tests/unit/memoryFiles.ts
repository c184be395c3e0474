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
