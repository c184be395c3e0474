import { Library } from '../jellyfin/library';
import { type Item, MINUTE, type User } from '../jellyfin/model';
import { addCollection, buildCollections, buildFilms } from './buildFilms';
import { buildBooks, buildMusic } from './buildMusic';
import { buildSeries } from './buildSeries';
import { FILMS } from './films';
import { addLarge, addManySeries } from './large';
import { chance } from './random';
import { SERIES } from './series';
import { DAY, SEED_DAY, Shelves } from './shelves';
import { videoFiles } from './videoFiles';

export type Size = 'small' | 'large';

/** Den holds everything; every other server a part of the same films and shows, under ids of its own. */
export const buildLibrary = (serverKey: string, whole: boolean, size: Size, users: User[]): Library => {
  const library = new Library();
  const shelves = new Shelves(library, serverKey);
  const films = shelves.view('Films', 'movies', 'theatre red');
  const shows = shelves.view('Series', 'tvshows', 'city dusk');
  const music = shelves.view('Music', 'music', 'sky violet');
  const filmItems = buildFilms(shelves, films, whole ? FILMS : FILMS.filter((_, at) => at % 3 === 0));
  const seriesItems = buildSeries(shelves, shows, whole ? SERIES : SERIES.slice(0, 2));
  buildMusic(shelves, music);
  if (whole) {
    buildBooks(shelves, shelves.view('Audiobooks', 'books', 'house gold'));
    buildHomeVideos(shelves);
    buildMixed(shelves);
    const collections = shelves.view('Collections', 'boxsets', 'sea gold');
    buildCollections(shelves, collections, filmItems, seriesItems);
    if (size === 'large') {
      addManySeries(shelves, shows);
      const many = addLarge(shelves, films, music);
      addCollection(shelves, collections, 'Five Thousand Films', many.slice(0, 5000));
    }
  }
  buildPlaylists(shelves, users, size);
  return library;
};

const buildHomeVideos = (shelves: Shelves) => {
  const view = shelves.view('Home Videos', 'homevideos', 'meadow gold');
  const base = { added: SEED_DAY - 6 * DAY, libraryId: view.id } as const;
  const album = shelves.add('photos Lake', {
    ...base,
    type: 'PhotoAlbum',
    name: 'Summer at the Lake',
    mediaType: 'Unknown',
    folder: true,
    parentId: view.id,
    art: { style: 'photo', look: 'mountain day', seed: 'lake', title: '', has: ['Primary'] },
  });
  // The last two lie in no album.
  for (let n = 1; n <= 10; n++)
    shelves.add(`photo ${n}`, {
      ...base,
      type: 'Photo',
      name: `IMG_04${10 + n}`,
      mediaType: 'Photo',
      folder: false,
      parentId: n > 8 ? view.id : album.id,
      art: {
        style: 'photo',
        look: n % 2 ? 'mountain day' : 'coast gold',
        seed: `photo ${n}`,
        title: '',
        has: ['Primary'],
      },
    });
  ['First Steps', 'Lena’s Birthday', 'The Dog and the Sprinkler', 'Moving Day'].forEach((name, at) => {
    const runTicks = (2 + at * 3) * MINUTE;
    shelves.add(`home video ${name}`, {
      ...base,
      added: base.added - at * DAY,
      type: 'Video',
      name,
      mediaType: 'Video',
      folder: false,
      parentId: view.id,
      runTicks,
      files: videoFiles(shelves.id(`home video ${name}`), name, runTicks),
      art: { style: 'photo', look: 'meadow day', seed: name, title: '', has: ['Primary'] },
    });
  });
};

/** A library of films and shows together, which only administrators may see; its record has no type. */
const buildMixed = (shelves: Shelves) => {
  const view = shelves.view('Archive', undefined, 'room blue');
  for (const name of ['Reel 4: The Harbour', 'Reel 7: Untitled', 'Reel 12: Winter Fair']) {
    const runTicks = chance(name).whole(8, 40) * MINUTE;
    shelves.add(`archive ${name}`, {
      type: 'Movie',
      name,
      mediaType: 'Video',
      folder: false,
      added: SEED_DAY - 400 * DAY,
      parentId: view.id,
      libraryId: view.id,
      year: 1961,
      runTicks,
      files: videoFiles(shelves.id(`archive ${name}`), name, runTicks, 'old-codec'),
      art: { style: 'film', look: 'coast fog', seed: name, title: name, has: ['Primary'] },
    });
  }
};

const buildPlaylists = (shelves: Shelves, users: User[], size: Size) => {
  const view = shelves.view('Playlists', 'playlists', 'sky dusk');
  const { library } = shelves;
  const songs = library.ofKind('Audio').slice(0, 330);
  const films = library.ofKind('Movie').filter((film) => film.parentId && film.genres);
  const add = (
    owner: string,
    name: string,
    media: 'Audio' | 'Video',
    entries: readonly Item[],
    open = false,
    shared?: string,
  ) => {
    const user = users.find((one) => one.name === owner);
    if (!user) return;
    const friend = users.find((one) => one.name === shared);
    shelves.add(`playlist ${owner} ${name}`, {
      type: 'Playlist',
      name,
      mediaType: media,
      folder: true,
      added: SEED_DAY - (10 + name.length) * DAY,
      parentId: view.id,
      libraryId: view.id,
      entries: entries.map((entry) => entry.id),
      runTicks: entries.reduce((sum, entry) => sum + (entry.runTicks ?? 0), 0),
      playlist: { ownerId: user.id, open, shares: friend ? [{ userId: friend.id, canEdit: true }] : [] },
    });
  };
  const luck = chance('playlists');
  add('admin', 'Sunday Morning', 'Audio', luck.some(songs, 24), false, 'family');
  add('admin', 'Long Drive', 'Audio', luck.some(songs, 61), true);
  add('admin', 'Rainy Night Films', 'Video', luck.some(films, 7));
  add('family', 'Dance in the Kitchen', 'Audio', luck.some(songs, 18));
  add('family', 'Film Night', 'Video', luck.some(films, 5), true);
  add('admin', 'Empty for Now', 'Audio', []);
  if (size === 'large')
    add('admin', 'Two Thousand Songs', 'Audio', library.ofKind('Audio').slice(1000, 3000), true);
};
