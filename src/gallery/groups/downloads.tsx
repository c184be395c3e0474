import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { View } from 'react-native';
import { groupFor, mediaKindOf } from '@/downloader/items';
import { ExtensionDownloads, InProgress, ServerDownloads } from '@/downloadpages/sections';
import { buildExtensionSections, buildServerSections } from '@/downloads/lists';
import { type DownloadRecord, type ExtensionSource, FILE_MISSING, newRecord } from '@/downloads/records';
import { spacing } from '@/theme/tokens';

const ACCOUNT = 'den.sam';
let count = 0;

function made(item: BaseItemDto, more: Partial<DownloadRecord> = {}): DownloadRecord {
  count += 1;
  const Id = `made-${count}`;
  const [total, done] = [1.4e9, 0.5e9];
  return newRecord({
    itemId: Id,
    source: { kind: 'jellyfin' },
    serverId: 'den',
    userId: 'sam',
    kind: mediaKindOf(item) ?? 'video',
    item: { ...item, Id },
    group: groupFor({ ...item, Id }),
    sort: count,
    order: count,
    state: 'downloading',
    bytesTotal: total,
    bytesDone: done,
    speed: 4e6,
    progressAt: 1,
    createdAt: 1,
    dir: `downloads/${Id}`,
    ...more,
  });
}

const film = (Name: string): BaseItemDto => ({ Type: 'Movie', Name, ProductionYear: 1998 });
const song = (Name: string, IndexNumber: number): BaseItemDto => ({
  Type: 'Audio',
  Name,
  IndexNumber,
  AlbumId: 'album',
  Album: 'الليل طويل',
  AlbumArtist: 'Noor',
});
const whole = { state: 'completed', completedAt: 1 } as const;
const extension: ExtensionSource = {
  kind: 'extension',
  extId: 'gone',
  mediaId: 'm',
  account: ACCOUNT,
  download: '/d',
  title: 'A talk on lighthouses',
  subtitle: 'Harbour Society',
  label: '720p',
};

const UNFINISHED = [
  made(film('The Lighthouse Keeper of the Outer Banks')),
  made(film('Just begun'), { bytesDone: 0, bytesTotal: null, speed: 0 }),
  made(film('Next'), { state: 'queued', bytesDone: 0, bytesTotal: null }),
  made(film('Made for us'), { state: 'preparing', source: extension, prepare: { since: 1, progress: 0.43 } }),
  made(song('Stopped half way', 1), { state: 'paused' }),
  made(film('Smaller copy'), { state: 'paused', method: 'transcode', bytesDone: 0 }),
  made(film('No way through'), { state: 'failed', error: 'Cannot reach the server', retryAt: 1 }),
  made(film('Lost and gone'), { state: 'failed', error: FILE_MISSING }),
];
const FINISHED = [
  made(film('The Lighthouse Keeper of the Outer Banks'), whole),
  made(song('أول الليل', 1), whole),
  made(song('Second', 2), whole),
  made(film('A talk'), { ...whole, source: extension }),
];

const byId = (records: readonly DownloadRecord[]) => Object.fromEntries(records.map((it) => [it.itemId, it]));

/** Rows of the Downloads page in every state. */
export function Downloads() {
  const [server] = buildServerSections(byId(FINISHED.slice(0, 3)), {}, null);
  const [extensions] = buildExtensionSections(byId(FINISHED), ACCOUNT);
  return (
    <View style={{ gap: spacing.xxl }}>
      <InProgress records={UNFINISHED} shown={UNFINISHED.length} />
      {server && <ServerDownloads section={server} titled shown={3} />}
      {extensions && <ExtensionDownloads section={extensions} shown={3} />}
    </View>
  );
}
