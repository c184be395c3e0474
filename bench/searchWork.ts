import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { DownloadRecord, DownloadRecords } from '@/downloads/records';
import { searchDownloads } from '@/downloads/searching';
import { groupSearchResults } from '@/search/rules';
import type { Row } from './row';

const DOWNLOADS = 5000;

const song = (n: number): BaseItemDto => ({
  Id: `song ${n}`,
  Type: 'Audio',
  Name: `Song ${n} of the Harbour`,
  Album: `Album ${n % 400}`,
  AlbumArtist: `Artist ${n % 90}`,
  Artists: [`Artist ${n % 90}`, `Guest ${n % 70}`],
});

const records: DownloadRecords = Object.fromEntries(
  Array.from({ length: DOWNLOADS }, (_, n) => {
    const record = {
      itemId: `song ${n}`,
      state: 'completed',
      source: { kind: 'jellyfin' },
      group: { type: 'MusicAlbum', id: `album ${n % 400}`, name: `Album ${n % 400}` },
      item: song(n),
    };
    return [record.itemId, record as DownloadRecord];
  }),
);

/** What a letter costs while the server can't be reached. */
export async function measure(): Promise<Row[]> {
  const times = ['ha', 'har', 'harb', 'guest 69', 'nowhere', 'song 4999', 'album 12'].map((text) => {
    const begin = performance.now();
    groupSearchResults(searchDownloads(records, text));
    return Math.round((performance.now() - begin) * 10) / 10;
  });
  const [first = 0, ...others] = times;
  return [
    {
      name: `A letter, with ${DOWNLOADS} downloads to search`,
      value: Math.max(...others),
      unit: 'ms',
      note: `the first one ${first} ms`,
    },
  ];
}
