// The origin's private file system, for the page and its workers. It needs https or localhost.

export async function folderAt(names: readonly string[], create = false): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory();
  for (const name of names) folder = await folder.getDirectoryHandle(name, { create });
  return folder;
}

export const fileAt = async (names: readonly string[], create = false): Promise<FileSystemFileHandle> =>
  (await folderAt(names.slice(0, -1), create)).getFileHandle(names.at(-1) ?? '', { create });
