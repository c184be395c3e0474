import { act, render, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { savedCollection, savedRecord } from '../../tests/unit/downloads';
import { signInAs } from '../../tests/unit/signIn';
import {
  useCollections,
  useDownloadLists,
  useDownloadStatus,
  useFinishedDownloads,
  useOtherServerDownload,
} from './hooks';
import { linkCatalogSong } from './links';
import { findDownload, localFileFor } from './lookups';
import { downloadedItem } from './shelf';
import { putRecord, replaceDownloads, showProgress } from './store';
import { keepUserData } from './userData';

vi.mock('@/platform/files', () => ({
  filesSupported: () => true,
  fileAddress: (path: string) => `file:///${path}`,
}));

const record = (id: string, more = {}) => savedRecord({ Id: id, Name: id, Type: 'Movie' }, more);

const drawn: string[] = [];
function Tile({ id }: { id: string }) {
  drawn.push(`${id} ${useDownloadStatus(id).progress}`);
  return null;
}

test('a progress event draws its own tile only, and leaves finished shelves alone', () => {
  replaceDownloads({}, {});
  for (const id of ['a', 'b']) putRecord(record(id, { state: 'downloading', bytesDone: 0 }));
  putRecord(record('done'));
  render(['a', 'b', 'done', 'none'].map((id) => <Tile key={id} id={id} />));
  const lists = renderHook(() => useDownloadLists()).result;
  const { sections, groups } = lists.current;
  drawn.length = 0;
  for (const bytesDone of [200, 201]) act(() => showProgress('a', (it) => ({ ...it, bytesDone })));
  expect(drawn).toEqual(['a 0.2']);
  expect(lists.current.appBytes).toBe(1201);
  expect([lists.current.sections === sections, lists.current.groups === groups]).toEqual([true, true]);
});

test('a saved catalog song is found by both ids, an id with a record of its own by that', () => {
  replaceDownloads({}, {});
  putRecord(record('saved'));
  linkCatalogSong('cloud', 'saved');
  expect([findDownload('cloud')?.itemId, localFileFor('cloud')]).toEqual([
    'saved',
    'file:///downloads/saved/media.mkv',
  ]);
  const status = renderHook(() => useDownloadStatus('cloud')).result;
  expect(status.current.state).toBe('completed');
  act(() => putRecord(record('cloud', { state: 'failed' })));
  expect([status.current.state, findDownload('cloud')?.itemId, localFileFor('cloud')]).toEqual([
    'failed',
    'cloud',
    null,
  ]);
});

test('a page of another server: its items, and its albums that were never saved as a whole', () => {
  replaceDownloads({}, {});
  const song = savedRecord({ Id: 's', Type: 'Audio', AlbumId: 'al', Album: 'Tides' }, { serverId: 'barn' });
  putRecord(song);
  const found = (id: string) => renderHook(() => useOtherServerDownload(id)).result.current;
  expect(found('s')).toBeNull();
  signInAs('sam');
  expect(found('s')).toEqual({ serverId: 'barn', item: song.item });
  expect(found('al')).toMatchObject({ serverId: 'barn', item: { Id: 'al', Type: 'MusicAlbum' } });
  expect(found('al')?.item).toBe(found('al')?.item);
});

test('of what somebody saved, each of the same server sees their own place alone', () => {
  const begun = {
    Id: 'f',
    Type: 'Movie',
    UserData: { Key: '', ItemId: 'f', PlaybackPositionTicks: 5 },
  } as const;
  replaceDownloads({ f: savedRecord(begun) }, {});
  const placeFor = (userId: string) => {
    signInAs(userId);
    const { current } = renderHook(() => [
      useDownloadLists().groups[0]?.item,
      useFinishedDownloads().f?.item,
    ]).result;
    return current.map((item) => item?.UserData?.PlaybackPositionTicks);
  };
  expect(placeFor('sam')).toEqual([5, 5]);
  expect(placeFor('mara')).toEqual([undefined, undefined]);
  keepUserData('mara', [{ Id: 'f', UserData: { PlaybackPositionTicks: 7 } }]);
  expect([placeFor('mara'), placeFor('sam')]).toEqual([
    [7, 7],
    [5, 5],
  ]);
});

test('a saved album has the heart of whoever looks, as it was last known', () => {
  const album = {
    Id: 'al',
    Type: 'MusicAlbum',
    UserData: { Key: '', ItemId: 'al', IsFavorite: true },
  } as const;
  const song = savedRecord({ Id: 's', Type: 'Audio', AlbumId: 'al' });
  replaceDownloads({ s: song }, { al: savedCollection(album, ['s']) });
  const heartsFor = (userId: string) => {
    signInAs(userId);
    const { result } = renderHook(() => [useDownloadLists().groups[0]?.item, useCollections().al?.item]);
    return [...result.current, downloadedItem('al')].map((item) => item?.UserData?.IsFavorite);
  };
  expect([heartsFor('sam'), heartsFor('mara')]).toEqual([Array(3).fill(true), Array(3).fill(undefined)]);
  keepUserData('sam', [{ Id: 'al', UserData: { IsFavorite: false } }]);
  keepUserData('mara', [{ Id: 'al', UserData: { IsFavorite: true } }]);
  expect([heartsFor('sam'), heartsFor('mara')]).toEqual([Array(3).fill(false), Array(3).fill(true)]);
});
