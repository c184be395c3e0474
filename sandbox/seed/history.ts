import type { Library } from '../jellyfin/library';
import type { Item, User, UserData } from '../jellyfin/model';
import { chance } from './random';
import { DAY, SEED_DAY } from './shelves';

export type Mark = (user: User, item: Item, data: Partial<UserData>) => void;

/** What the seeded users have seen so far: each a little of everything, the guest nothing. */
export const buildHistory = (library: Library, users: User[], mark: Mark) => {
  for (const user of users.filter((one) => one.name !== 'guest')) {
    const luck = chance(`history ${user.name}`);
    const seen = (item: Item, daysAgo: number) =>
      mark(user, item, { played: true, playCount: luck.whole(1, 3), lastPlayed: SEED_DAY - daysAgo * DAY });
    const begun = (item: Item, share: number, daysAgo: number) =>
      mark(user, item, {
        position: Math.round((item.runTicks ?? 0) * share),
        playCount: 1,
        lastPlayed: SEED_DAY - daysAgo * DAY - luck.whole(0, 20) * 3600_000,
      });

    const films = library
      .ofKind('Movie')
      .filter((film) => film.genres && !film.ownerId)
      .slice(0, 62);
    luck.some(films, 26).forEach((film, at) => {
      if (at < 5) begun(film, [0.42, 0.13, 0.78, 0.28, 0.61][at] ?? 0.5, at * 2);
      else if (at < 21) seen(film, at * 9);
      if (at % 3 === 0) mark(user, film, { favorite: true });
    });

    library.ofKind('Series').forEach((series, at) => {
      const episodes = library
        .below(series.id)
        .filter((item) => item.type === 'Episode' && item.parentIndex && !item.missing);
      // One series finished, one untouched, the others somewhere in between.
      const count =
        [11, episodes.length, 7, 0, 3, 9, 41, 0][(at + (user.name === 'family' ? 3 : 0)) % 8] ?? 0;
      episodes.slice(0, count).forEach((episode, n) => {
        seen(episode, 3 + at * 6 + (count - n) * 2);
      });
      const next = episodes[count];
      if (next && at % 4 === 0 && count) begun(next, 0.35, 1 + at);
      if (at % 3 === 1) mark(user, series, { favorite: true });
    });

    const songs = library.ofKind('Audio').slice(0, 400);
    luck.some(songs, 90).forEach((song, at) => {
      mark(user, song, {
        played: true,
        playCount: luck.whole(1, 40),
        lastPlayed: SEED_DAY - at * 7 * 3600_000,
      });
      if (at % 4 === 0) mark(user, song, { favorite: true });
    });
    for (const album of luck.some(library.ofKind('MusicAlbum').slice(0, 42), 7))
      mark(user, album, { favorite: true });
    for (const artist of luck.some(library.ofKind('MusicArtist').slice(0, 16), 4))
      mark(user, artist, { favorite: true });
    library
      .ofKind('AudioBook')
      .slice(0, 2)
      .forEach((book, at) => {
        begun(book, 0.31 + at * 0.4, 2 + at);
      });
  }
};
