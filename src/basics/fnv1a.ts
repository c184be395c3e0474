/**
 * FNV-1a over the text's UTF-16 units; goes on from the hash of what stands before. Favourites hang on it, and pictures and
 * picks that are the same on every device: it must never change.
 */
export function fnv1a(text: string, before = 0x811c9dc5): number {
  let hash = before;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193);
  return hash >>> 0;
}
