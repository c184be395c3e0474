import type {
  ActivityLogEntryQueryResult,
  BaseItemDtoQueryResult,
  DeviceInfoDtoQueryResult,
  LogFile,
  ParentalRating,
  PlaystateCommand,
  SessionInfoDto,
  SystemInfo,
  SystemStorageDto,
  TaskInfo,
  UserDto,
  UserPolicy,
  VirtualFolderInfo,
} from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId, type Query } from '@/accounts/client';
import { describeError, isFromGateway, offlineError, unreadableError } from '@/accounts/errors';
import { requestHeader } from '@/accounts/gatekeeper';
import { ACTIVE_WITHIN_S, remotePlaystate } from '@/api/remote';
import { isObject } from '@/basics/guards';
import { isNetworkError } from '@/net/reachability';
import { fetchStored } from '@/platform/fetchPieces';
import { encodingOf } from './sessionRules';
import { deletePrivatePlaylists, PlaylistsLeftError } from './users/privatePlaylists';

// Everything that the pages of a server read and change.

export type AdminApi = ReturnType<typeof adminApi>;

const ACTIVITY_PAGE_SIZE = 50;
/** How long a message stands on the other screen. */
const MESSAGE_MS = 15_000;

/** A log can have hundreds of megabytes. */
const LOG_TIMEOUT_MS = 180_000;

export type RefreshMode = 'scan' | 'missing' | 'replace';
const refreshQuery = (mode: RefreshMode) => {
  const refresh = mode === 'scan' ? 'Default' : 'FullRefresh';
  const replace = mode === 'replace';
  return {
    metadataRefreshMode: refresh,
    imageRefreshMode: refresh,
    replaceAllMetadata: replace,
    replaceAllImages: replace,
  };
};

/** What isn't a list of records was said by something in the server's place. */
function recordsOf<T>(list: T[] | null | undefined): T[] {
  if (Array.isArray(list) && list.every(isObject)) return list;
  throw unreadableError();
}

const userPath = (userId: string) => `/Users/${pathId(userId)}`;

/** `ownId` is the account in whose name all this is asked. */
export function adminApi(api: ApiClient, ownId: string) {
  const list = async <T>(path: string, query?: Query) => recordsOf(await api.get<T[]>(path, query));
  const page = async <T extends { Items?: unknown[] | null }>(path: string, query?: Query) => {
    const { Items, ...rest } = { ...(await api.get<T>(path, query)) };
    return { ...rest, Items: recordsOf(Items) as NonNullable<T['Items']> };
  };
  const libraries = () => list<VirtualFolderInfo>('/Library/VirtualFolders');
  const playstate = (sessionId: string, command: PlaystateCommand) =>
    remotePlaystate(api, sessionId, command);

  return {
    async systemInfo(): Promise<SystemInfo> {
      const info = await api.get<SystemInfo>('/System/Info');
      if (!info?.Id) throw unreadableError();
      return info;
    },

    /** Null from a server that is too old to tell. */
    storage: (): Promise<SystemStorageDto | null> =>
      api.get<SystemStorageDto>('/System/Info/Storage').catch((failure) => {
        if (describeError(failure).kind === 'notFound') return null;
        throw failure;
      }),

    sessions: () => list<SessionInfoDto>('/Sessions', { activeWithinSeconds: ACTIVE_WITHIN_S }),
    sendMessage: (sessionId: string, Text: string) =>
      api.change('post', `/Sessions/${pathId(sessionId)}/Message`, undefined, {
        Header: 'Message from the server',
        Text,
        TimeoutMs: MESSAGE_MS,
      }),
    playstate,

    /** Where the server doesn't tell which conversion it is, the player has to stop. */
    async stopTranscode(session: SessionInfoDto): Promise<'killed' | 'stopped'> {
      const { Id } = session;
      const encoding = encodingOf(session);
      if (encoding) {
        await api.change('delete', '/Videos/ActiveEncodings', encoding);
        return 'killed';
      }
      if (!Id) throw new Error('The session has no Id.');
      await playstate(Id, 'Stop');
      return 'stopped';
    },

    users: () => list<UserDto>('/Users'),
    /**
     * The server replaces the whole record, and what is missing takes a generous default. The record is therefore read
     * anew and goes back as it came, but for what `change` does to it.
     */
    async updatePolicy(userId: string, change: (now: UserPolicy) => UserPolicy): Promise<void> {
      const policy = (await api.get<UserDto | null>(userPath(userId)))?.Policy;
      if (!isObject(policy)) throw unreadableError();
      await api.change('post', `${userPath(userId)}/Policy`, undefined, change(policy));
    },
    /** Who is named by an id of his own would be asked for the old password. */
    setPassword: (userId: string, NewPw: string) =>
      api.change('post', '/Users/Password', userId === ownId ? undefined : { userId }, {
        CurrentPw: '',
        NewPw,
        ResetPassword: false,
      }),
    removePassword: (userId: string) =>
      api.change('post', '/Users/Password', { userId }, { ResetPassword: true }),
    /** With his private playlists, or not at all, unless `anyway`. */
    async deleteUser(userId: string, anyway = false): Promise<void> {
      await deletePrivatePlaylists(api, userId, ownId).catch((failure) => {
        const { kind, status } = describeError(failure);
        if (kind === 'notFound' || isNetworkError(failure) || isFromGateway(status)) throw failure;
        if (!anyway) throw new PlaylistsLeftError('The private playlists could not be removed.');
      });
      await api.change('delete', userPath(userId));
    },
    parentalRatings: () => list<ParentalRating>('/Localization/ParentalRatings'),

    libraries,
    /** Every folder to which a user can have a right: the libraries, and some that are none. */
    mediaFolders: async () => (await page<BaseItemDtoQueryResult>('/Library/MediaFolders')).Items,
    refreshLibrary: (itemId: string, mode: RefreshMode) =>
      api.change('post', `/Items/${pathId(itemId)}/Refresh`, refreshQuery(mode)),
    scanAll: () => api.change('post', '/Library/Refresh'),
    async setLibraryWatch(itemId: string, on: boolean): Promise<void> {
      const library = (await libraries()).find(({ ItemId }) => ItemId === itemId);
      if (!library) throw new Error('The library is no longer on the server.');
      await api.change('post', '/Library/VirtualFolders/LibraryOptions', undefined, {
        Id: itemId,
        LibraryOptions: { ...library.LibraryOptions, EnableRealtimeMonitor: on },
      });
    },

    tasks: () => list<TaskInfo>('/ScheduledTasks', { isHidden: false }),
    startTask: (taskId: string) => api.change('post', `/ScheduledTasks/Running/${pathId(taskId)}`),
    /** Of a task that has just ended by itself the server says that it failed to stop it. */
    async stopTask(taskId: string): Promise<void> {
      try {
        await api.change('delete', `/ScheduledTasks/Running/${pathId(taskId)}`);
      } catch (failure) {
        const { State } = await api.get<TaskInfo>(`/ScheduledTasks/${pathId(taskId)}`);
        if (State === 'Running') throw failure;
      }
    },

    async activity(startIndex: number, limit = ACTIVITY_PAGE_SIZE) {
      const { Items: items, TotalRecordCount } = await page<ActivityLogEntryQueryResult>(
        '/System/ActivityLog/Entries',
        { startIndex, limit },
      );
      return { items, startIndex, count: items.length, total: TotalRecordCount ?? items.length };
    },

    devices: async () => (await page<DeviceInfoDtoQueryResult>('/Devices')).Items,
    deleteDevice: (id: string) => api.change('delete', '/Devices', { id }),

    logFiles: () => list<LogFile>('/System/Logs'),
    /** The server always sends the whole file, whatever part is asked for. */
    async openLog(name: string, signal: AbortSignal, onBytes: (count: number) => void) {
      const { baseUrl, key } = api;
      const Authorization = await requestHeader(baseUrl, key);
      if (!Authorization) throw offlineError();
      const stop = new AbortController();
      signal.addEventListener('abort', () => stop.abort());
      const timer = setTimeout(() => stop.abort(), LOG_TIMEOUT_MS);
      const url = `${baseUrl}/System/Logs/Log?name=${encodeURIComponent(name)}`;
      try {
        return await fetchStored(url, { headers: { Authorization }, signal: stop.signal, onBytes });
      } catch (failure) {
        // Of its own failures the platform tells the number of the status at most.
        const status = /(?:status|HTTP) (\d{3})/i.exec(String(failure))?.[1];
        throw status ? Object.assign(new Error('Refused'), { status: Number(status) }) : offlineError();
      } finally {
        clearTimeout(timer);
      }
    },

    restart: () => api.change('post', '/System/Restart'),
    shutdown: () => api.change('post', '/System/Shutdown'),
  };
}

export type ActivityPage = Awaited<ReturnType<AdminApi['activity']>>;
