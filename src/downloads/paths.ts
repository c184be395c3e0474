// Folders are deleted with all that is in them, and their names come from ids that a server gave.

export const ROOT = 'downloads';
export const COLLECTIONS = 'collections';

const SAFE_NAME = /^[\w-]+$/;

/** The folder of an item's download; null for an id that could name another folder. */
export const folderOf = (itemId: string): string | null =>
  SAFE_NAME.test(itemId) && itemId !== COLLECTIONS && !itemId.startsWith('ext-') ? `${ROOT}/${itemId}` : null;

export const collectionFolder = (id: string): string | null =>
  SAFE_NAME.test(id) ? `${ROOT}/${COLLECTIONS}/${id}` : null;

/** No path that leads out of the app's folder. */
export const isOwnPath = (path: string): boolean =>
  !path.split('/').some((name) => name === '..' || name === '.') && !/[\\\0]/.test(path);

/** May this stored folder be deleted as a whole? Some old downloads lie loose among the others. */
export function isDeletable(dir: string): boolean {
  const [root, name, ...rest] = dir.split('/');
  return isOwnPath(dir) && root === ROOT && !!name && (name !== COLLECTIONS || !!rest[0]);
}
