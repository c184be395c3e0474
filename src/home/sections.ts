import { type HomeSectionEntry, homeSections } from '@/registry/homeSections';
import { BecauseYouWatched, GenreOfTheDay, Genres, ShortOnTime } from './dailyRows';
import { RecentlyAdded } from './recentlyAdded';
import { ContinueListening, ContinueWatching, NextUp } from './watchRows';

// Rows of other parts stand between these: 3 is running tasks, 22 live channels, 5 and 50 downloads, 45 to 50
// those of extensions.
const BUILT_IN: readonly HomeSectionEntry[] = [
  { order: 10, id: 'builtin.continueWatching', component: ContinueWatching },
  { order: 20, id: 'builtin.nextUp', component: NextUp },
  { order: 25, id: 'builtin.becauseYouWatched', component: BecauseYouWatched },
  { order: 30, id: 'builtin.continueListening', component: ContinueListening },
  { order: 35, id: 'builtin.shortOnTime', component: ShortOnTime },
  { order: 40, id: 'builtin.recentlyAdded', component: RecentlyAdded },
  { order: 42, id: 'builtin.genreOfTheDay', component: GenreOfTheDay },
  { order: 44, id: 'builtin.genres', component: Genres },
];

export function registerBuiltinHomeSections(): void {
  for (const section of BUILT_IN) homeSections.register(section);
}
