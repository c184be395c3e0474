import { memo, useState } from 'react';
import { confirmDestructive } from '@/actions/confirm';
import { downloads } from '@/downloader/downloads';
import { useLocalImage } from '@/downloads/hooks';
import type { DownloadedGroup } from '@/downloads/lists';
import type { DownloadRecord } from '@/downloads/records';
import { player } from '@/playback/player';
import { scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize } from '@/theme/tokens';
import { useIsDrawn } from '@/ui/drawn';
import { formatBytes } from '@/ui/format';
import { Icon } from '@/ui/icon';
import { groupRequest, memberRequest } from './playing';
import { RoundControl, RowNumber, RowStatus, SAVED_ICON, Thumb } from './rowParts';
import { SavedRow } from './savedRow';
import { SoftRow } from './softRow';
import { groupLine, groupQuestion, isSingle, itemQuestion } from './texts';

async function removeGroup(group: DownloadedGroup): Promise<boolean> {
  const confirmed = await confirmDestructive(...groupQuestion(group));
  const [first] = group.records;
  if (confirmed && first)
    await (isSingle(group) ? downloads.remove(first.itemId) : downloads.removeGroup(group.id));
  return confirmed;
}

async function removeRecord({ itemId, item, bytesDone }: DownloadRecord): Promise<boolean> {
  const confirmed = await confirmDestructive(...itemQuestion(item.Name || 'this download', bytesDone));
  if (confirmed) await downloads.remove(itemId);
  return confirmed;
}

type GroupRowProps = { group: DownloadedGroup; last: boolean; moves: boolean };

/** A film or a song, or the downloads of one show or album, which open below it. */
// A long list is drawn in pieces: those that are there stay as they are.
export const GroupRow = memo(function GroupRow({ group, last, moves }: GroupRowProps) {
  const { c } = useTheme();
  const [isOpen, setOpen] = useState(false);
  const line = groupLine(group);
  const play = () => player.play(groupRequest(group));
  const single = isSingle(group) ? group.records[0] : undefined;
  const item = single?.item ?? group.item;
  // Of an album or a show that wasn't taken as a whole only its members' pictures are on the device.
  const picture = useLocalImage(group.id) ? item : (group.records[0]?.item ?? item);
  return (
    <SoftRow moves={moves}>
      <SavedRow
        item={item}
        record={single}
        onRemove={() => removeGroup(group)}
        title={group.name}
        label={`${group.name}. ${line}. Downloaded`}
        hint={single ? 'Plays it' : isOpen ? 'Hides the items' : 'Shows the items'}
        expanded={single ? undefined : isOpen}
        onPress={single ? play : () => setOpen(!isOpen)}
        lead={<Thumb item={picture} video={single?.kind === 'video'} />}
        last={last && !isOpen}
        controls={
          <>
            <RoundControl icon="play.fill" label={`Play ${group.name}`} onPress={play} />
            {!single && (
              <Icon
                name={isOpen ? 'chevron.up' : 'chevron.down'}
                size={scaled(iconSize.sm - 2)}
                color={c.text3}
                weight="semibold"
              />
            )}
          </>
        }
      >
        <RowStatus icon={SAVED_ICON} text={line} />
      </SavedRow>
      {isOpen && <Members group={group} last={last} />}
    </SoftRow>
  );
});

/** They fill the screen. */
const FIRST_MEMBERS = 12;

function Members({ group, last }: Omit<GroupRowProps, 'moves'>) {
  const { records } = group;
  const shown = useIsDrawn() ? records : records.slice(0, FIRST_MEMBERS);
  return shown.map((record, index) => {
    const { itemId, item, bytesDone } = record;
    const size = formatBytes(bytesDone);
    const number = item.IndexNumber ?? index + 1;
    return (
      <SavedRow
        key={itemId}
        isChild
        item={item}
        record={record}
        onRemove={() => removeRecord(record)}
        title={item.Name ?? ''}
        label={`${item.Name ?? ''}, ${size}`}
        hint="Plays it"
        onPress={() => player.play(memberRequest(group, index))}
        lead={<RowNumber text={item.Type === 'Episode' ? `E${number}` : String(number)} />}
        last={last && index === records.length - 1}
      >
        <RowStatus text={size} />
      </SavedRow>
    );
  });
}
