import { isObject } from '@/basics/guards';
import type { AudioQueue, QueueEntry } from './queue';
import type { SlimItem } from './slimItem';

/** Null for a record that can't be rebuilt whole. */
export function restoreQueue(
  saved: unknown,
  isItem: (value: unknown) => value is SlimItem,
): AudioQueue | null {
  if (!isObject(saved) || !Array.isArray(saved.entries) || typeof saved.index !== 'number') return null;
  const entries: QueueEntry[] = [];
  for (const entry of saved.entries) {
    if (!isObject(entry) || typeof entry.key !== 'string' || !isItem(entry.item)) return null;
    const { key, item, user, autoplay } = entry;
    entries.push({ key, item, user: user === true, ...(autoplay === true && { autoplay }) });
  }
  if (!entries.length || Number.isNaN(saved.index)) return null;
  const keys = new Set(entries.map(({ key }) => key));
  const text = (value: unknown) => (typeof value === 'string' ? value : null);
  const { source } = saved;
  return {
    entries,
    index: Math.min(Math.max(0, Math.floor(saved.index)), entries.length - 1),
    original: Array.isArray(saved.original) ? saved.original.filter((key) => keys.has(key)) : [],
    shuffle: saved.shuffle === true,
    repeat: saved.repeat === 'all' || saved.repeat === 'one' ? saved.repeat : 'off',
    source: isObject(source)
      ? { name: text(source.name), id: text(source.id), type: text(source.type) }
      : null,
  };
}
