import type {
  BaseItemDto,
  CollectionType,
  LibraryOptions,
  MediaPathDto,
  UpdateLibraryOptionsDto,
} from '@jellyfin/sdk/lib/generated-client/models';
import { EVERYTHING, itemDto } from '../dto';
import { dateText, md5, readId } from '../ids';
import type { Item, User } from '../model';
import { answer, type Call, done, pathId, queryOf, readRecord, refuse, unreadable } from '../request';
import type { Routes } from '../routes';
import type { ServerState } from '../state';
import { needed, shapedAs } from './forms';
import type { Libraries, Shelf } from './libraries';
import { defaultOptions } from './libraryOptions';
import type { Tasks } from './tasks';

const ROOT = '/config/data/root/default';
const TYPES: CollectionType[] = [
  'movies',
  'tvshows',
  'music',
  'musicvideos',
  'homevideos',
  'boxsets',
  'books',
];
const MODES = ['none', 'validationonly', 'default', 'fullrefresh'];
const isThere = (path: string) => /^\/(media|mnt)\//.test(path);

export const libraryRoutes = (routes: Routes, state: ServerState, libraries: Libraries, tasks: Tasks) => {
  const find = (name: string | undefined) => libraries.shelves.find((shelf) => shelf.name === name);
  const scanIfAsked = (c: Call) => {
    if (queryOf(c).flag('refreshLibrary')) tasks.scan();
    return done(c);
  };

  routes.get('/Library/VirtualFolders', (c) =>
    answer(
      c,
      libraries.shelves.map((shelf) => libraries.infoOf(shelf)),
    ),
  );
  routes.post('/Library/VirtualFolders', async (c) => {
    const query = queryOf(c);
    const wanted = needed(c, 'name');
    // A kind that isn't one makes a library of no kind.
    const type = TYPES.find((one) => one === query.text('collectionType')?.toLowerCase());
    const sent = c.req.header('Content-Type')
      ? await readRecord<{ LibraryOptions: LibraryOptions }>(c)
      : undefined;
    const options = shapedAs(defaultOptions(), sent?.LibraryOptions ?? {});
    if (query.has('paths')) options.PathInfos = query.list('paths').map((Path) => ({ Path }));
    const paths = (options.PathInfos ?? []).map(({ Path }) => Path ?? '');
    if (!paths.every(isThere)) refuse(400);
    let name = wanted;
    for (let number = 2; find(name); number++) name = `${wanted}${number}`;
    libraries.shelves.push({ name, type, paths, options });
    libraries.settle(false);
    return scanIfAsked(c);
  });
  routes.delete('/Library/VirtualFolders', (c) => {
    const shelf = find(needed(c, 'name')) ?? refuse(404);
    libraries.shelves = libraries.shelves.filter((one) => one !== shelf);
    if (queryOf(c).flag('refreshLibrary')) libraries.clear(true);
    return scanIfAsked(c);
  });
  routes.post('/Library/VirtualFolders/Name', (c) => {
    const query = queryOf(c);
    const newName = query.text('newName') ?? refuse(400);
    const shelf = find(query.text('name') ?? refuse(400));
    if (!shelf) return refuse(404, { json: 'The media collection does not exist.' });
    if (newName.toLowerCase() !== shelf.name.toLowerCase() && find(newName))
      return c.json(`The media library already exists at ${ROOT}/${newName}.`, 409);
    Object.assign(shelf, { name: newName, viewId: undefined, formerId: shelf.viewId ?? shelf.formerId });
    return scanIfAsked(c);
  });

  routes.post('/Library/VirtualFolders/Paths', async (c) => {
    const { Name, Path, PathInfo } = await readRecord<MediaPathDto>(c);
    const path = PathInfo?.Path ?? Path ?? refuse(400);
    const shelf = (isThere(path) && find(Name)) || refuse(404);
    shelf.paths.push(path);
    shelf.options.PathInfos?.push({ Path: path });
    return scanIfAsked(c);
  });
  routes.post('/Library/VirtualFolders/Paths/Update', (c) => done(c));
  routes.delete('/Library/VirtualFolders/Paths', (c) => {
    const path = needed(c, 'path');
    const shelf = find(needed(c, 'name')) ?? refuse(404);
    const at = shelf.paths.indexOf(path);
    if (at >= 0) shelf.paths.splice(at, 1);
    shelf.options.PathInfos = shelf.options.PathInfos?.filter(({ Path }) => Path !== path);
    return scanIfAsked(c);
  });

  routes.post('/Library/VirtualFolders/LibraryOptions', async (c) => {
    const { Id, LibraryOptions: sent } = await readRecord<UpdateLibraryOptionsDto>(c);
    const id = Id === undefined ? refuse(400) : (readId(Id) ?? refuse(400, 'invalid'));
    const shelf = libraries.shelves.find(({ viewId }) => viewId === id) ?? refuse(404, 'problem');
    if (!sent) return refuse(500);
    const options = shapedAs(defaultOptions(), sent);
    // A path that the settings didn't have is added to the library, which may have it already.
    for (const { Path } of options.PathInfos ?? [])
      if (Path && !shelf.options.PathInfos?.some((one) => one.Path === Path)) shelf.paths.push(Path);
    shelf.options = options;
    return done(c);
  });

  routes.get('/Library/MediaFolders', (c) => {
    const hidden = queryOf(c).flag('isHidden');
    const Items = state.library
      .ofKind('CollectionFolder')
      .filter((view) => libraries.isShown(view))
      .filter((view) => hidden === undefined || (view.collectionType === 'playlists') === hidden)
      .sort((a, b) => (a.sortName < b.sortName ? -1 : 1))
      .map((view) => folderDto(state, c.get('caller').user, view));
    return answer(c, { Items, TotalRecordCount: Items.length, StartIndex: 0 });
  });

  routes.post('/Library/Refresh', (c) => {
    tasks.scan();
    return done(c);
  });
  routes.post('/Items/:id/Refresh', (c) => {
    const query = queryOf(c);
    for (const name of ['metadataRefreshMode', 'imageRefreshMode']) {
      const mode = query.text(name) ?? 'None';
      if (!MODES.includes(mode.toLowerCase())) unreadable(name, mode);
    }
    const item = state.library.get(pathId(c)) ?? refuse(404, 'problem');
    const shelf: Shelf | undefined = libraries.shelves.find(({ viewId }) => viewId === item.id);
    if (shelf) libraries.refresh(shelf);
    return done(c);
  });
};

const folderDto = (state: ServerState, user: User, view: Item): BaseItemDto => {
  const lists = view.collectionType === 'playlists';
  const { ImageTags, ImageBlurHashes } = itemDto(state, user, view, EVERYTHING);
  return {
    Name: view.name,
    ServerId: state.id,
    Id: view.id,
    Etag: md5(`folder ${view.id} ${view.name}`),
    DateCreated: dateText(view.added),
    CanDelete: false,
    CanDownload: false,
    SortName: view.sortName,
    ExternalUrls: [],
    Path: lists ? '/config/data/data/playlists' : `${ROOT}/${view.name}`,
    EnableMediaSourceDisplay: true,
    ChannelId: null,
    Taglines: [],
    Genres: [],
    RemoteTrailers: [],
    ProviderIds: {},
    IsFolder: true,
    ParentId: md5(`root ${state.id}`),
    Type: lists ? 'ManualPlaylistsFolder' : 'CollectionFolder',
    People: [],
    Studios: [],
    GenreItems: [],
    LocalTrailerCount: 0,
    SpecialFeatureCount: 0,
    DisplayPreferencesId: view.id,
    Tags: [],
    CollectionType: view.collectionType,
    ImageTags,
    BackdropImageTags: [],
    ImageBlurHashes,
    LocationType: 'FileSystem',
    MediaType: 'Unknown',
    LockedFields: [],
    LockData: false,
  };
};
