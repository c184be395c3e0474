import { confirmDestructive } from '@/actions/confirm';
import { downloads } from '@/downloader/downloads';
import type { DownloadRecord } from '@/downloads/records';
import { extensionLocalPlay } from '@/extensions/media/localPlay';
import { player } from '@/playback/player';
import { formatBytes, joined } from '@/ui/format';
import { toastWarning } from '@/ui/toast';
import { RoundControl, RowStatus, SAVED_ICON, Thumb } from './rowParts';
import { SavedRow } from './savedRow';
import { SoftRow } from './softRow';
import { itemQuestion } from './texts';

type ExtensionRowProps = { record: DownloadRecord; last: boolean; moves: boolean };

/** Something that an extension brought onto this device. */
export function ExtensionRow({ record, last, moves }: ExtensionRowProps) {
  const { itemId, item, source, bytesDone, kind } = record;
  if (source.kind !== 'extension') return null;
  const title = source.title || item.Name || 'Download';
  const line = joined(source.subtitle, source.label, formatBytes(bytesDone));
  const play = () => {
    const media = { extension: source.extId, mediaId: source.mediaId, title };
    if (extensionLocalPlay(media)) player.playMedia(media);
    else toastWarning('This download cannot play here.');
  };
  const remove = async () => {
    const confirmed = await confirmDestructive(...itemQuestion(title, bytesDone, "the extension's server"));
    if (confirmed) await downloads.remove(itemId);
    return confirmed;
  };
  return (
    <SoftRow moves={moves}>
      <SavedRow
        onRemove={remove}
        title={title}
        label={`${title}. ${line}. Downloaded`}
        hint="Plays it"
        onPress={play}
        lead={<Thumb item={item} video={kind === 'video'} />}
        last={last}
        controls={<RoundControl icon="play.fill" label={`Play ${title}`} onPress={play} />}
      >
        <RowStatus icon={SAVED_ICON} text={line} />
      </SavedRow>
    </SoftRow>
  );
}
