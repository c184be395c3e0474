import { ScrollView, Text } from 'react-native';
import { useItem } from '@/api/hooks';
import { downloads } from '@/downloader/downloads';
import { findDownload, localExtraUri } from '@/downloads/lookups';
import type { DownloadRecord } from '@/downloads/records';
import { useDownloadsStore } from '@/downloads/store';
import { usePageParams } from '@/navigation/params';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { Line } from './parts';

/** Downloads without their screen: `?ids=` names what to download, `&quality=` the greatest height. */
export default function DownloadsBench() {
  const { c } = useTheme();
  const { ids = '', quality = '0' } = usePageParams<{ ids?: string; quality?: string }>();
  return (
    <ScrollView
      style={{ backgroundColor: c.bg }}
      contentContainerStyle={{ padding: spacing.lg, gap: spacing.md }}
    >
      {ids.split(',').map((id) => (
        <Title key={id} id={id} quality={Number(quality)} />
      ))}
      <Line>
        <Button variant="smallTonal" title="Pause all" onPress={() => void downloads.pauseAll()} />
        <Button variant="smallTonal" title="Resume all" onPress={() => void downloads.resumeAll()} />
      </Line>
      <Facts />
    </ScrollView>
  );
}

function Title({ id, quality }: { id: string; quality: number }) {
  const item = useItem(id).data;
  if (!item) return null;
  const remove = () => (findDownload(id) ? downloads.remove(id) : downloads.removeGroup(id));
  return (
    <Line>
      <Button
        variant="small"
        title={`Download ${item.Name}`}
        onPress={() => void downloads.download(item, { quality })}
      />
      <Button variant="smallTonal" title={`Remove ${item.Name}`} onPress={() => void remove()} />
    </Line>
  );
}

const factsOf = (record: DownloadRecord) => {
  const { item, state, bytesDone, bytesTotal, error, mediaFile, images } = record;
  const files = [mediaFile, images.primary].flatMap((file) => (file ? localExtraUri(record, file) : []));
  return { name: item.Name, state, bytesDone, bytesTotal, error, files };
};

function Facts() {
  const { c } = useTheme();
  const records = useDownloadsStore((state) => state.records);
  return (
    <Text testID="facts" style={[font(type.footnote), { color: c.text2 }]}>
      {JSON.stringify(Object.values(records).map(factsOf))}
    </Text>
  );
}
