import { router } from 'expo-router';
import type { FeedRow } from '@/extensions/feedRows';
import { getExtension } from '@/extensions/store';
import { entryHref } from '@/navigation/extensionLinks';
import { useGroupAmong } from '@/navigation/groups';
import { useOpenItem } from '@/navigation/openItem';
import { openUrl } from '@/platform/openUrl';
import { toast } from '@/ui/toast';
import { entryTap } from './entryTaps';
import { openPanel } from './links';
import { openMedia } from './media';

const EXT_GROUPS = ['(ext)', '(home)', '(library)', '(search)'] as const;
export type ExtGroup = (typeof EXT_GROUPS)[number];
/** The tab in which an extension's pages open from here. */
export const useExtGroup = () => useGroupAmong(EXT_GROUPS, '(home)');

/** What a tap on an entry does. */
export function useOpenEntry(extId: string): (row: FeedRow) => void {
  const group = useExtGroup();
  const openItem = useOpenItem();
  return ({ entry, item }) => {
    const ext = getExtension(extId);
    const target = ext && entryTap(entry, { hasItem: !!item });
    switch (target?.kind) {
      case 'item':
        if (item) openItem(item);
        break;
      case 'detail':
        router.push(entryHref(group, extId, { ...entry, detail: target.url }));
        break;
      case 'media':
        if (ext) openMedia(ext, entry);
        break;
      case 'panel':
        openPanel(extId, target.panel);
        break;
      case 'link':
        openUrl(target.url).catch(() => toast('Nothing here opens this link.'));
        break;
      case 'no-panel':
        toast(`${ext?.manifest.name} opens this on a phone, a tablet or a computer.`, {
          icon: 'info.circle',
        });
    }
  };
}
