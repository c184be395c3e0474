import type {
  CollectionType,
  LibraryOptions,
  VirtualFolderInfo,
} from '@jellyfin/sdk/lib/generated-client/models';
import { md5 } from '../ids';
import type { Item } from '../model';
import { sortNameOf } from '../names';
import type { ServerState } from '../state';
import { seededOptions } from './libraryOptions';

/** A library as its folder on the server has it. The entry that people see follows, at the latest with the next scan. */
export type Shelf = {
  name: string;
  type?: CollectionType;
  paths: string[];
  options: LibraryOptions;
  viewId?: string;
  /** Its entry before it was renamed. */
  formerId?: string;
  /** How far a refresh is, in per cent. */
  progress?: number;
};

/** The length of one library's refresh, and of the moment before it begins. */
const LENGTH = 2500;
const DELAY = 300;

const seededPaths = ({ name, collectionType }: Item) => {
  if (collectionType === 'boxsets') return ['/config/data/data/collections'];
  const folder = name.toLowerCase().replace(/ /g, '-');
  // The second disk of the shows isn't plugged in.
  return collectionType === 'tvshows' ? [`/media/${folder}`, `/mnt/attic/${folder}`] : [`/media/${folder}`];
};

/** The libraries from their keeper's side: folders, settings, and how far a scan is with each. */
export class Libraries {
  shelves: Shelf[] = [];
  #refreshes = new Map<Shelf, NodeJS.Timeout>();
  #leaving = new Set<string>();

  constructor(
    readonly state: ServerState,
    readonly onProgress: (itemId: string, progress: number) => void,
    readonly onRemoved: (itemId: string) => void,
  ) {}

  reset() {
    for (const timer of this.#refreshes.values()) clearInterval(timer);
    this.#refreshes.clear();
    this.#leaving.clear();
    this.shelves = this.state.library
      .ofKind('CollectionFolder')
      .filter((view) => view.collectionType !== 'playlists')
      .map((view) => {
        const paths = seededPaths(view);
        const type = view.collectionType;
        return { name: view.name, type, paths, options: seededOptions(type, paths), viewId: view.id };
      });
  }

  /** A library that is switched off has no entry, though its titles stay in all lists. */
  isShown(view: Item) {
    return this.shelves.find(({ viewId }) => viewId === view.id)?.options.Enabled !== false;
  }

  /** A scan on its way through all libraries, from 0 to 1; null when it was given up. */
  scanned(share: number | null) {
    const count = this.shelves.length;
    this.shelves.forEach((shelf, at) => {
      this.#move(shelf, share === null ? 1 : (share * (count + 1) - at) / 2);
    });
    if (share !== 1) return;
    this.settle(true);
    this.clear(false);
  }

  refresh(shelf: Shelf) {
    clearInterval(this.#refreshes.get(shelf));
    const begin = Date.now() + DELAY;
    const timer = setInterval(() => {
      const share = (Date.now() - begin) / LENGTH;
      this.#move(shelf, share);
      if (share >= 1) clearInterval(timer);
    }, 100);
    this.#refreshes.set(shelf, timer.unref());
  }

  /** Told are the folder and the library; the library's last number is 0, too. */
  #move(shelf: Shelf, share: number) {
    const was = shelf.progress;
    shelf.progress = share > 0 && share < 1 ? share * 100 : undefined;
    if (!shelf.viewId || (was === undefined) === (shelf.progress === undefined)) return;
    this.onProgress(md5(`folder ${shelf.viewId}`), was === undefined ? 0 : 100);
    this.onProgress(shelf.viewId, 0);
  }

  /** New folders get their entries. A renamed one gets another with a scan, and takes all titles along. */
  settle(whole: boolean) {
    const { library } = this.state;
    for (const shelf of this.shelves) {
      if (shelf.viewId || (shelf.formerId && !whole)) continue;
      const former = library.get(shelf.formerId);
      const id = md5(`${this.state.id} library ${shelf.name}`);
      const inside = former ? library.remove(former.id).slice(1) : [];
      if (former) library.add(former);
      library.add({
        mediaType: 'Unknown',
        added: this.state.now(),
        ...former,
        id,
        type: 'CollectionFolder',
        name: shelf.name,
        sortName: sortNameOf(shelf.name),
        collectionType: shelf.type,
        folder: true,
      });
      for (const item of inside)
        library.add({ ...item, libraryId: id, parentId: item.parentId === former?.id ? id : item.parentId });
      shelf.viewId = id;
      shelf.formerId = undefined;
    }
  }

  /** The entry of a folder that is gone stays over one scan more, unless its removal asked for a scan. */
  clear(atOnce: boolean) {
    const { library } = this.state;
    const kept = new Set(this.shelves.flatMap(({ viewId, formerId }) => viewId ?? formerId ?? []));
    for (const view of [...library.ofKind('CollectionFolder')]) {
      if (kept.has(view.id) || view.collectionType === 'playlists') continue;
      if (!atOnce && !this.#leaving.has(view.id)) this.#leaving.add(view.id);
      else for (const gone of library.remove(view.id)) this.onRemoved(gone.id);
    }
  }

  infoOf(shelf: Shelf): VirtualFolderInfo {
    const { name, type, paths, options, viewId, progress } = shelf;
    const record = { Name: name, Locations: [...paths].sort(), CollectionType: type } as VirtualFolderInfo;
    // A renamed library says no more before the next scan.
    if (!viewId) return record;
    const pictured = this.state.library.get(viewId)?.art?.has.includes('Primary');
    return {
      ...record,
      LibraryOptions: options,
      ItemId: viewId,
      PrimaryImageItemId: pictured ? viewId : undefined,
      RefreshProgress: progress,
      RefreshStatus: progress === undefined ? 'Idle' : 'Active',
    };
  }
}
