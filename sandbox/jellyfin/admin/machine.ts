import type {
  FolderStorageDto,
  SystemInfo,
  SystemStorageDto,
} from '@jellyfin/sdk/lib/generated-client/models';
import { answer } from '../request';
import type { Routes } from '../routes';
import type { Libraries } from './libraries';
import { RATINGS } from './ratings';

const GB = 2 ** 30;

/** A folder is as full as its disk. One that can't be looked at has -1 twice and no more to say. */
const folder = (Path: string): FolderStorageDto => {
  if (/^\/mnt\//.test(Path)) return { Path, FreeSpace: -1, UsedSpace: -1 };
  const [free, used] = /^\/media\//.test(Path) ? [412, 7038] : [61, 168];
  return { Path, FreeSpace: free * GB, UsedSpace: used * GB, StorageType: 'Fixed', DeviceId: Path };
};

const PLACES = {
  ProgramDataPath: '/config/data',
  WebPath: '/usr/share/jellyfin/web',
  ItemsByNamePath: '/config/data/metadata',
  CachePath: '/cache',
  LogPath: '/config/log',
  InternalMetadataPath: '/config/data/metadata',
  TranscodingTempPath: '/cache/transcodes',
};

/** What every signed-in user may know of the server. */
export const systemInfo = (known: SystemInfo, address: string): SystemInfo => ({
  OperatingSystemDisplayName: '',
  IsShuttingDown: false,
  SupportsLibraryMonitor: true,
  WebSocketPortNumber: Number(new URL(address).port),
  CompletedInstallations: [],
  CanSelfRestart: true,
  CanLaunchWebBrowser: false,
  ...PLACES,
  CastReceiverApplications: [
    { Id: 'F007D354', Name: 'Stable' },
    { Id: '6F511C87', Name: 'Unstable' },
  ],
  HasUpdateAvailable: false,
  EncoderLocation: 'System',
  SystemArchitecture: 'X64',
  ...known,
});

export const machineRoutes = (routes: Routes, libraries: Libraries) => {
  routes.get('/System/Info/Storage', (c) => {
    const storage: SystemStorageDto = {
      ProgramDataFolder: folder(PLACES.ProgramDataPath),
      WebFolder: folder(PLACES.WebPath),
      ImageCacheFolder: folder('/cache/images'),
      CacheFolder: folder(PLACES.CachePath),
      LogFolder: folder(PLACES.LogPath),
      InternalMetadataFolder: folder(PLACES.InternalMetadataPath),
      TranscodingTempFolder: folder(PLACES.TranscodingTempPath),
      Libraries: libraries.shelves.flatMap(({ viewId, name, paths }) =>
        viewId ? [{ Id: viewId, Name: name, Folders: paths.map(folder) }] : [],
      ),
    };
    return answer(c, storage);
  });
};

export const ratingRoutes = (routes: Routes) => {
  routes.get('/Localization/ParentalRatings', (c) => answer(c, RATINGS as object));
};
