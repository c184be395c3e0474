import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useEffect, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { useSession } from '@/accounts/session';
import { diskSpace } from '@/platform/files';
import { useSavedId } from './links';
import {
  buildDownloadedSongs,
  buildExtensionSections,
  buildServerSections,
  type DownloadLists,
  forServer,
  groupItem,
  groupsOf,
  isPart,
  jellyfinOnly,
  onServer,
  queueOf,
  visibleTo,
} from './lists';
import { downloadsSupported, localImageUri } from './lookups';
import type { DownloadCollection, DownloadCollections, DownloadRecord, DownloadRecords } from './records';
import { collectionCounts, type DownloadStatus, downloadsBadge, NO_DOWNLOAD, statusOf } from './status';
import { useDownloadsStore } from './store';
import { itemFor } from './userData';

// A progress event comes every second for each running download: what shows none of it must not draw again.

type Id = string | null | undefined;

/** `files`: how many make up the item, of which the id may be the first one's. */
export function useDownloadStatus(id: Id, files?: number | null): DownloadStatus {
  const saved = useSavedId(id);
  return useDownloadsStore(
    useShallow((state) => {
      if (!id || !downloadsSupported) return NO_DOWNLOAD;
      const own = state.records[id] || state.collections[id];
      return statusOf(own || !saved ? id : saved, state, files ?? 1);
    }),
  );
}

/** How many members of a downloaded collection there are. */
export const useCollectionCounts = (id: Id): { done: number; total: number } | null =>
  useDownloadsStore(
    useShallow(({ records, collections }) =>
      id && downloadsSupported ? collectionCounts(collections[id], records) : null,
    ),
  );

/** The address of the picture saved with an item or a collection. */
export const useLocalImage = (id: Id, variant?: string): string | null =>
  useDownloadsStore(({ records, collections }) =>
    id && downloadsSupported ? localImageUri(records[id] ?? collections[id], variant) : null,
  );

export const useDownloadsBadge = (): string | null =>
  useDownloadsStore(({ records }) => downloadsBadge(records));

/** Remembers the last answer: one for all screens. */
function remember<Input extends readonly unknown[], Output>(work: (...input: Input) => Output) {
  let last: { input: Input; output: Output } | undefined;
  return (...input: Input): Output => {
    if (!last || input.some((it, place) => it !== last?.input[place]))
      last = { input, output: work(...input) };
    return last.output;
  };
}

type Split = { finished: DownloadRecords; unfinished: DownloadRecords; bytes: number };

let finished: DownloadRecords = {};
let finishedCount = 0;
/** With thousands of downloads, one pass a second is enough. `finished` stays the same map until one of them changes. */
const splitOf = remember((records: DownloadRecords): Split => {
  const unfinished: Record<string, DownloadRecord> = {};
  let isSame = true;
  let count = 0;
  let bytes = 0;
  for (const id in records) {
    const record = records[id];
    if (!record) continue;
    bytes += record.bytesDone;
    if (record.state !== 'completed') {
      unfinished[id] = record;
      continue;
    }
    count += 1;
    isSame &&= finished[id] === record;
  }
  if (!isSame || count !== finishedCount) {
    finished = Object.fromEntries(Object.entries(records).filter(([, { state }]) => state === 'completed'));
    finishedCount = count;
  }
  return { finished, unfinished, bytes };
});

type Viewer = { serverId: string; userId: string } | null;
/** With the viewer's own places and marks, whoever of the same server saved it. */
function seenBy<T extends DownloadRecord | DownloadCollection>(
  all: Readonly<Record<string, T>>,
  viewer: Viewer,
): Readonly<Record<string, T>> {
  const isOthers = ({ serverId, userId }: T) =>
    !!userId && serverId === viewer?.serverId && userId !== viewer.userId;
  if (!Object.values(all).some(isOthers)) return all;
  return Object.fromEntries(
    Object.entries(all).map(([id, saved]) => [
      id,
      isOthers(saved) ? { ...saved, item: itemFor(saved, viewer?.userId) } : saved,
    ]),
  );
}
const recordsSeenBy = remember(seenBy<DownloadRecord>);
const collectionsSeenBy = remember(seenBy<DownloadCollection>);

/** The same map until a finished download changes. */
export function useFinishedDownloads(): DownloadRecords {
  const session = useSession();
  return useDownloadsStore(({ records }) => recordsSeenBy(splitOf(records).finished, session));
}

export function useCollections(): DownloadCollections {
  const session = useSession();
  return useDownloadsStore(({ collections }) => collectionsSeenBy(collections, session));
}

const firstMembers = remember((finishedOnes: DownloadRecords) => {
  const firsts = new Map<string, DownloadRecord>();
  for (const record of Object.values(finishedOnes))
    for (const id of [record.group.id, record.item.SeasonId])
      if (id && !firsts.has(id)) firsts.set(id, record);
  return firsts;
});

/** Stands for a show, a season or an album of which only some was downloaded, when its own picture can't be had. */
export const useMemberImage = (id: Id, variant?: string): string | null =>
  useDownloadsStore(({ records }) =>
    id && downloadsSupported ? localImageUri(firstMembers(splitOf(records).finished).get(id), variant) : null,
  );

const queueFor = remember((records: DownloadRecords, account: string | null) =>
  queueOf(visibleTo(records, account)),
);
const sectionsFor = remember(buildServerSections);
const groupsFor = remember(groupsOf);
const extensionsFor = remember(buildExtensionSections);
const serverRecords = remember(jellyfinOnly);
const recordsHere = remember(forServer<DownloadRecord>);
const collectionsHere = remember(forServer<DownloadCollection>);
const listsFrom = remember(
  (
    inProgress: DownloadLists['inProgress'],
    activeCount: number,
    appBytes: number,
    groups: DownloadLists['groups'],
    sections: DownloadLists['sections'],
    extensions: DownloadLists['extensions'],
  ): DownloadLists => ({ inProgress, activeCount, appBytes, groups, sections, extensions }),
);

/** Everything that the Downloads screen shows, for the account signed in. */
export function useDownloadLists(): DownloadLists {
  const session = useSession();
  const server = session?.serverId ?? null;
  const account = session && `${session.serverId}.${session.userId}`;
  return useDownloadsStore((state) => {
    const { finished: all, unfinished, bytes } = splitOf(state.records);
    const done = recordsSeenBy(all, session);
    const collections = collectionsSeenBy(state.collections, session);
    const { inProgress, activeCount } = queueFor(unfinished, account);
    return listsFrom(
      inProgress,
      activeCount,
      bytes,
      groupsFor(recordsHere(serverRecords(done), server), collectionsHere(collections, server)),
      sectionsFor(serverRecords(done), collections, server),
      extensionsFor(done, account),
    );
  });
}

const songsFor = remember(buildDownloadedSongs);
/** The latest first. */
export function useDownloadedSongs(): DownloadRecord[] {
  const server = useSession()?.serverId ?? null;
  return useDownloadsStore(({ records }) => songsFor(splitOf(records).finished, server));
}

/** One item for each group, so that a page isn't drawn anew. */
const groupItems = new Map<string, BaseItemDto>();
function itemOfGroup(record: DownloadRecord): BaseItemDto {
  const item = groupItems.get(record.group.id) ?? groupItem(record);
  groupItems.set(record.group.id, item);
  return item;
}

/** Something saved from another server than the one signed in to. */
export function useOtherServerDownload(id: Id): { serverId: string; item: BaseItemDto } | null {
  const server = useSession()?.serverId ?? null;
  return useDownloadsStore(
    useShallow(({ records, collections }) => {
      if (!id || !server) return null;
      const record = records[id];
      const holder = record && !isPart(record) ? record : collections[id];
      const found = holder ?? record ?? Object.values(records).find(({ group }) => group.id === id);
      if (!found || onServer(found, server)) return null;
      return {
        serverId: found.serverId,
        item: 'group' in found && !holder ? itemOfGroup(found) : found.item,
      };
    }),
  );
}

const LOOK_AGAIN_MS = 10_000;

/** Shows at once when a page opens again. */
let lastSpace: { free: number; total: number } | null = null;

/** In bytes. */
export function useDiskSpace(): { free: number; total: number } | null {
  const [space, setSpace] = useState(lastSpace);
  const appBytes = useDownloadsStore(({ records }) => splitOf(records).bytes);
  useEffect(() => {
    if (!downloadsSupported) return;
    const look = () =>
      void diskSpace(appBytes).then(
        (found) => {
          lastSpace = found;
          setSpace(found);
        },
        () => {},
      );
    look();
    const timer = setInterval(look, LOOK_AGAIN_MS);
    return () => clearInterval(timer);
  }, [appBytes]);
  return space;
}
