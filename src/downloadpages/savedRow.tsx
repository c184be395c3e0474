import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { canQueue, queueAccessibilityActions, useQueueSwipe } from '@/browse/queueSwipe';
import { SwipeRow } from '@/browse/swipeRow';
import type { DownloadRecord } from '@/downloads/records';
import { useTheme } from '@/theme/theme';
import { useOpenDetails } from './openDetails';
import { DownloadRow, type DownloadRowProps, type RowAction } from './rowParts';

type SavedRowProps = Omit<DownloadRowProps, 'actions' | 'onLongPress'> & {
  /** Whose page a long press opens. */
  item?: BaseItemDto;
  /** What the row stands for when that is a single download: a song can be queued. */
  record?: DownloadRecord;
  /** Asks first; false when the answer was no. */
  onRemove(): Promise<boolean>;
};

/** Something on this device: swiped to the left it goes, to the right a song joins the queue. */
export function SavedRow({ item, record, onRemove, ...row }: SavedRowProps) {
  const { c } = useTheme();
  const openDetails = useOpenDetails();
  const { addToQueue, runAccessibility } = useQueueSwipe();
  const song = record?.kind === 'audio' && canQueue(record.item) ? record.item : null;
  const open = openDetails && item ? () => openDetails(item) : undefined;
  const actions: RowAction[] = [{ name: 'delete', label: 'Delete download', run: onRemove }];
  if (song)
    for (const action of queueAccessibilityActions('add'))
      actions.push({ ...action, run: () => runAccessibility(action.name, song) });
  if (open) actions.push({ name: 'open', label: 'Open details', run: open });
  return (
    <SwipeRow onSwipe={onRemove} leading={song ? addToQueue(song) : undefined} ground={c.surface}>
      <DownloadRow {...row} actions={actions} onLongPress={open} />
    </SwipeRow>
  );
}
