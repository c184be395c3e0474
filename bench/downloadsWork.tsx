import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ReactNode } from 'react';
import { storage } from '@/accounts/stores';
import { groupFor, sortFor } from '@/downloader/items';
import { useDownloadLists, useDownloadStatus } from '@/downloads/hooks';
import type { DownloadRecord } from '@/downloads/records';
import { currentText, legacyText } from '@/downloads/snapshots';
import { downloadsState, persist, putRecords, replaceDownloads, showProgress } from '@/downloads/store';
import { transition } from '@/downloads/transition';
import { kvReady } from '@/platform/kv';
import { median, type Row } from './row';

// The project has no types for them: nothing else touches the browser's side of React.
const { flushSync }: { flushSync(run: () => void): void } = require('react-dom');
const {
  createRoot,
}: { createRoot(at: Element): { render(it: ReactNode): void } } = require('react-dom/client');

const SONGS = 5000;
const TILES = 300;
const QUEUED = 200;

const id = (n: number) => `e${n.toString(16).padStart(31, '0')}`;

function song(n: number): BaseItemDto {
  const stream = {
    Type: 'Audio' as const,
    Index: 0,
    Codec: 'flac',
    BitRate: 900_000,
    SampleRate: 44_100,
    Channels: 2,
  };
  const artist = { Name: `The ${n % 90} Lanterns`, Id: id(900_000 + (n % 90)) };
  return {
    Id: id(n),
    ServerId: 'den',
    Name: `Song number ${n}`,
    Type: 'Audio',
    MediaType: 'Audio',
    Container: 'flac',
    AlbumId: id(800_000 + Math.floor(n / 12)),
    Album: `Album ${Math.floor(n / 12)}`,
    AlbumArtist: artist.Name,
    IndexNumber: n % 12,
    ParentIndexNumber: 1,
    RunTimeTicks: 2_400_000_000,
    ProductionYear: 2011,
    ArtistItems: [artist],
    AlbumArtists: [artist],
    Artists: [artist.Name],
    Genres: ['Folk', 'Ambient'],
    ImageTags: { Primary: id(n) },
    ImageBlurHashes: { Primary: { [id(n)]: 'eHBWq,~q%Mxut7xuRjofj[ay_3ofRjWBofxuofRjayj[' } },
    MediaStreams: [stream],
    MediaSources: [
      { Id: id(n), Container: 'flac', Bitrate: 900_000, Size: 27_000_000, MediaStreams: [stream] },
    ],
    UserData: { Played: n % 3 === 0, Key: id(n), ItemId: id(n) },
  };
}

function record(n: number, state: DownloadRecord['state'] = 'completed'): DownloadRecord {
  const item = song(n);
  return {
    schemaVersion: 3,
    itemId: id(n),
    source: { kind: 'jellyfin' },
    serverId: 'den',
    userId: 'mara',
    kind: 'audio',
    item,
    group: groupFor(item),
    sort: sortFor(item),
    state,
    bytesTotal: 27_000_000,
    bytesDone: 27_000_000,
    speed: 0,
    progressAt: null,
    attempts: 0,
    retryAt: null,
    error: null,
    dir: `downloads/${id(n)}`,
    mediaFile: 'media.flac',
    mediaSourceId: id(n),
    method: 'original',
    quality: 0,
    subtitles: [],
    images: { primary: 'primary.jpg' },
    hasLyrics: false,
    order: n,
    createdAt: n,
    completedAt: n,
  };
}

let drawn = 0;
function Tile({ n }: { n: number }) {
  const { state, progress } = useDownloadStatus(id(n));
  drawn += 1;
  return <i>{`${state} ${progress}`}</i>;
}
const Summary = () => <b>{useDownloadLists().appBytes}</b>;

function middle(times: number, run: (at: number) => void): number {
  const took = Array.from({ length: times }, (_, at) => {
    const begun = performance.now();
    run(at);
    return performance.now() - begun;
  });
  return Math.round(median(took) * 10) / 10;
}

export async function measure(): Promise<Row[]> {
  await kvReady;
  const running = [0, 1].map((n) => ({ ...record(n, 'downloading'), bytesDone: 0 }));
  const finished = Array.from({ length: SONGS - 2 }, (_, at) => record(at + 2));
  replaceDownloads(Object.fromEntries([...running, ...finished].map((it) => [it.itemId, it])), {});
  const root = createRoot(document.body);
  flushSync(() =>
    root.render([<Summary key="all" />, ...Array.from({ length: TILES }, (_, n) => <Tile key={n} n={n} />)]),
  );
  drawn = 0;
  const events = 40;
  const event = middle(events, (at) =>
    flushSync(() =>
      showProgress(id(0), (it) =>
        transition(it, { kind: 'progress', bytesDone: (at + 1) * 300_000, bytesTotal: null, now: at * 1000 }),
      ),
    ),
  );
  const note = `with ${SONGS.toLocaleString('en')} records; ${drawn} tiles of ${TILES} drawn in ${events} events`;
  const list = middle(9, () => {
    showProgress(id(1), (it) => ({ ...it }));
    const { records, collections } = downloadsState();
    currentText(records, collections);
    legacyText(records, collections);
  });
  const { set } = storage;
  let written = 0;
  storage.set = (key, text) => {
    written += text.length;
    set(key, text);
  };
  const saves = 9;
  const save = middle(saves, () => {
    showProgress(id(1), (it) => ({ ...it }));
    persist(true);
  });
  storage.set = set;
  const queue = middle(5, (at) =>
    flushSync(() =>
      putRecords(
        Array.from({ length: QUEUED }, (_, n) => record(SONGS + QUEUED * at + n, 'queued')),
        false,
      ),
    ),
  );
  return [
    { name: 'a progress event', value: event, unit: 'ms', note },
    {
      name: 'saving a change',
      value: save,
      unit: 'ms',
      note: `${Math.round(written / saves / 1000)} kB written`,
    },
    { name: 'the text of the whole list', value: list, unit: 'ms', note: 'both forms, one record changed' },
    { name: `queuing ${QUEUED} songs`, value: queue, unit: 'ms', note: 'without the save' },
  ];
}
