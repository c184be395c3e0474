import { LiveTvHomeRow } from '@/livetv/port';
import { type HomeSectionEntry, homeSections } from '@/registry/homeSections';
import { BecauseYouWatched, GenreOfTheDay, Genres, ShortOnTime } from './dailyRows';
import { DownloadedFirst, DownloadedLast } from './downloadsRow';
import { RecentlyAdded } from './recentlyAdded';
import { ContinueListening, ContinueWatching, NextUp } from './watchRows';

// Rows of other parts of the app stand between these: 3 is running tasks, 45 to 50 are those of extensions.
const BUILT_IN: readonly HomeSectionEntry[] = [
  { order: 5, id: 'builtin.downloadedOffline', component: DownloadedFirst },
  { order: 10, id: 'builtin.continueWatching', component: ContinueWatching },
  { order: 20, id: 'builtin.nextUp', component: NextUp },
  { order: 22, id: 'builtin.liveTv', component: LiveTvHomeRow },
  { order: 25, id: 'builtin.becauseYouWatched', component: BecauseYouWatched },
  { order: 30, id: 'builtin.continueListening', component: ContinueListening },
  { order: 35, id: 'builtin.shortOnTime', component: ShortOnTime },
  { order: 40, id: 'builtin.recentlyAdded', component: RecentlyAdded },
  { order: 42, id: 'builtin.genreOfTheDay', component: GenreOfTheDay },
  { order: 44, id: 'builtin.genres', component: Genres },
  { order: 50, id: 'builtin.downloaded', component: DownloadedLast },
];

let registered = false;

export function registerBuiltinHomeSections(): void {
  if (registered) return;
  registered = true;
  for (const section of BUILT_IN) homeSections.register(section);
}
