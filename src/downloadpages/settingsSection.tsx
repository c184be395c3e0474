import { DOWNLOAD_QUALITY_OPTIONS } from '@/downloader/quality';
import { useDownloadLists } from '@/downloads/hooks';
import { openTabRoot } from '@/navigation/tabRoots';
import { usePlaybackSettings } from '@/settings/playback';
import { counted, formatBytes } from '@/ui/format';
import { ChoiceRow } from '@/ui/settingsChoices';
import { Group, SettingsRow } from '@/ui/settingsRows';

/** What the device holds of every server. */
function SavedRow() {
  const { sections, appBytes } = useDownloadLists();
  const count = sections.reduce((sum, section) => sum + section.count, 0);
  return (
    <SettingsRow
      icon="internaldrive"
      label="On this device"
      value={`${counted(count, 'item')} · ${formatBytes(appBytes)}`}
      onPress={() => openTabRoot('downloads')}
      last
    />
  );
}

export function DownloadsSection() {
  const quality = usePlaybackSettings((settings) => settings.downloadQuality);
  const update = usePlaybackSettings((settings) => settings.update);
  return (
    <Group
      title="Downloads"
      footer="Original keeps the file as it is on the server when this device can play it. Other choices ask the server for a smaller copy of videos. Music downloads keep the original file."
    >
      <ChoiceRow<number>
        icon="arrow.down.circle"
        label="Download quality"
        options={DOWNLOAD_QUALITY_OPTIONS}
        selected={DOWNLOAD_QUALITY_OPTIONS.some(({ value }) => value === quality) ? quality : 0}
        onSelect={(downloadQuality) => update({ downloadQuality })}
      />
      <SavedRow />
    </Group>
  );
}
