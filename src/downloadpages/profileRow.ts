import { useDownloadsStore } from '@/downloads/store';
import { openTabRoot } from '@/navigation/tabRoots';

/** In bytes; the whole isn't always known. */
export type ActiveDownload = { done: number; total?: number | null };

export function downloadsDetail(completed: number, active: readonly ActiveDownload[]): string | null {
  if (!active.length) return completed > 0 ? String(completed) : null;
  const several = `${active.length} downloading`;
  if (active.some(({ total }) => !total)) return several;
  const sum = (pick: (it: ActiveDownload) => number) => active.reduce((all, it) => all + pick(it), 0);
  const percent = Math.min(100, Math.floor((sum((it) => it.done) / sum((it) => it.total ?? 0)) * 100));
  return active.length === 1 ? `${percent}%` : `${several} · ${percent}%`;
}

export function useDownloadsRow() {
  const records = Object.values(useDownloadsStore((state) => state.records));
  const completed = records.filter(({ state }) => state === 'completed').length;
  const active = records
    .filter(({ state }) => state === 'downloading' || state === 'queued' || state === 'preparing')
    .map(({ bytesDone = 0, bytesTotal }) => ({ done: bytesDone, total: bytesTotal }));
  return {
    icon: 'arrow.down.circle',
    label: 'Downloads',
    detail: downloadsDetail(completed, active),
    onPress: () => openTabRoot('downloads'),
  } as const;
}
