import { type AudioTrack, type Item, type SubtitleTrack, TICKS } from '../jellyfin/model';
import { numberedSortName } from '../jellyfin/names';
import { type AlbumSeed, ARTISTS, type ArtistSeed, BOOKS, TRACKS } from './music';
import { chance } from './random';
import { DAY, SEED_DAY, type Shelves } from './shelves';

export const buildMusic = (shelves: Shelves, view: Item, artists: ArtistSeed[] = ARTISTS) => {
  for (const artist of artists) {
    const genres = shelves.genres(artist.genres, 'MusicGenre', artist.albums[0]?.look ?? 'sky dusk');
    shelves.named('MusicArtist', artist.name, artist.albums[0]?.look, {
      overview: artist.about,
      genres,
      libraryId: view.id,
    });
    for (const album of artist.albums) addAlbum(shelves, view, artist, album, genres);
  }
};

// Shared by all songs, of which a large library has a hundred thousand.
const FLAC: AudioTrack[] = [{ codec: 'flac', channels: 2, bitrate: 930_000, isDefault: true }];
const MP3: AudioTrack[] = [{ codec: 'mp3', channels: 2, bitrate: 256_000, isDefault: true }];
const NONE: SubtitleTrack[] = [];
const LYRICS = ['plain', 'timed', undefined, 'plain', 'words', undefined] as const;

const addAlbum = (shelves: Shelves, view: Item, artist: ArtistSeed, seed: AlbumSeed, genres: string[]) => {
  const path = `album ${artist.name} ${seed.name}`;
  const luck = chance(path);
  const discs = seed.discs ?? 1;
  const longForm = genres.includes('Ambient') || genres.includes('Classical');
  const titles = luck.some(TRACKS, seed.tracks);
  const lengths = titles.map(() => (longForm ? luck.whole(280, 1100) : luck.whole(128, 318)) * TICKS);
  const album = shelves.add(path, {
    type: 'MusicAlbum',
    name: seed.name,
    mediaType: 'Unknown',
    folder: true,
    added: SEED_DAY - (2026 - seed.year) * 9 * DAY - luck.whole(0, 6) * DAY,
    parentId: view.id,
    libraryId: view.id,
    artists: [artist.name],
    albumArtist: artist.name,
    genres,
    year: seed.year,
    premiere: Date.UTC(seed.year, luck.whole(0, 11), luck.whole(1, 28)),
    runTicks: lengths.reduce((sum, length) => sum + length, 0),
    art: {
      style: 'album',
      look: seed.look,
      seed: seed.artSeed ?? path,
      title: seed.artSeed ? '' : seed.name,
      line: seed.artSeed ? '' : artist.name,
      has: ['Primary'],
    },
  });
  const performer = [artist.name];
  titles.forEach((name, at) => {
    const disc = 1 + Math.floor((at * discs) / titles.length);
    const track = discs === 1 ? at + 1 : (at % Math.ceil(titles.length / discs)) + 1;
    const performers =
      artist.name === 'Various Artists'
        ? [luck.pick(ARTISTS.slice(0, -1)).name]
        : seed.guest && at === 2
          ? [artist.name, seed.guest]
          : performer;
    const id = shelves.id(`${path} ${at}`);
    const runTicks = lengths[at] ?? 0;
    const flac = seed.year % 3 === 0;
    shelves.add(path, {
      id,
      type: 'Audio',
      name,
      sortName: numberedSortName(disc, track, name),
      mediaType: 'Audio',
      folder: false,
      added: album.added,
      parentId: album.id,
      libraryId: view.id,
      albumId: album.id,
      artists: performers,
      albumArtist: artist.name,
      genres,
      year: seed.year,
      premiere: album.premiere,
      parentIndex: disc,
      index: track,
      runTicks,
      files: [
        {
          id,
          name,
          container: flac ? 'flac' : 'mp3',
          runTicks,
          audio: flac ? FLAC : MP3,
          bpm: seed.bpm,
          subtitles: NONE,
        },
      ],
      lyrics: longForm ? undefined : LYRICS[at % LYRICS.length],
    });
  });
};

const BOOK_SOUND: AudioTrack[] = [
  { codec: 'aac', language: 'eng', channels: 2, bitrate: 64_000, isDefault: true },
];

export const buildBooks = (shelves: Shelves, view: Item) => {
  BOOKS.forEach((book, at) => {
    const path = `book ${book.name}`;
    const runTicks = Math.round(book.hours * 3600) * TICKS;
    const added = SEED_DAY - (at * 17 + 4) * DAY;
    shelves.named('MusicArtist', book.author, book.look, { libraryId: view.id });
    const addFile = (id: string, more: Partial<Item>, length: number) =>
      shelves.add(path, {
        id,
        type: 'AudioBook',
        name: book.name,
        album: book.name,
        mediaType: 'Audio',
        folder: false,
        added,
        parentId: view.id,
        libraryId: view.id,
        artists: [book.author],
        albumArtist: book.author,
        genres: shelves.genres('Spoken Word', 'Genre', 'room blue'),
        overview: book.about,
        year: book.year,
        premiere: Date.UTC(book.year, 3, 2),
        runTicks: length,
        art: {
          style: 'book',
          look: book.look,
          seed: path,
          title: book.name,
          line: book.author,
          has: ['Primary'],
        },
        files: [
          {
            id,
            name: book.name,
            container: 'mov,mp4,m4a,3gp,3g2,mj2',
            runTicks: length,
            audio: BOOK_SOUND,
            subtitles: NONE,
          },
        ],
        ...more,
      });

    const { files, discs, shelf } = book;
    if (!files) {
      const count = Math.max(2, Math.round(book.hours * 3));
      const chapters = Array.from({ length: count }, (_, n) => ({
        name: `Chapter ${n + 1}`,
        start: Math.floor((runTicks / count) * n),
      }));
      addFile(shelves.id(path), { chapters }, runTicks);
      return;
    }
    // The book itself is nothing to the server, only a folder with files that name the same album.
    const addFolder = (name: string, parentId: string) =>
      shelves.add(`folder ${shelf ?? path} ${name}`, {
        type: 'Folder',
        name,
        mediaType: 'Unknown',
        folder: true,
        added,
        parentId,
        libraryId: view.id,
      }).id;
    const shared = shelf && shelves.library.get(shelves.id(`folder ${shelf} ${shelf}`));
    const folder = shared ? shared.id : addFolder(shelf ?? book.name, view.id);
    const folders = discs ? Array.from({ length: discs }, (_, at) => addFolder(`CD${at + 1}`, folder)) : [];
    for (let part = 1; part <= files; part++) {
      const name = `${discs ? 'Track' : 'Part'} ${part}`;
      const disc = discs && Math.ceil((part * discs) / files);
      const place = { parentId: folders[(disc ?? 1) - 1] ?? folder, parentIndex: disc, index: part };
      const sortName = numberedSortName(undefined, part, name);
      addFile(shelves.id(`${path} ${part}`), { ...place, name, sortName }, Math.floor(runTicks / files));
    }
  });
};
