import { ItemRow } from '@/browse/itemRow';
import { useDownloadLists } from '@/downloads/hooks';
import { useServerNames } from '@/home/serverNames';
import { openTabRoot } from '@/navigation/tabRoots';
import { useOffline } from '@/net/reachability';
import { joined } from '@/ui/format';
import { shapeForList } from '@/ui/imageRules';
import { contentsOf } from './texts';

/** Without the server the downloads are what can be watched, so they come first. */
export const DownloadedFirst = () => useOffline() && <DownloadedRow />;
export const DownloadedLast = () => !useOffline() && <DownloadedRow />;

function DownloadedRow() {
  const { sections } = useDownloadLists();
  const serverName = useServerNames();
  const groups = sections.flatMap((section) => section.groups);
  const items = groups.map(({ item }) => item);
  if (!items.length) return null;
  return (
    <ItemRow
      title="Downloads"
      items={items}
      shape={shapeForList(items, 'poster')}
      onSeeAll={() => openTabRoot('downloads')}
      tileSubtitle={(item) => {
        const group = groups.find((it) => it.item === item);
        if (!group) return undefined;
        const contents = group.records.length > 1 && contentsOf(group);
        return joined(contents, sections.length > 1 && serverName(group.serverId)) || undefined;
      }}
    />
  );
}
