import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSession } from '@/accounts/session';
import {
  useGenreOfDayItems,
  useMovieRecommendations,
  useShortMoviePool,
  useVideoGenres,
} from '@/api/homeHooks';
import { ItemRow } from '@/browse/itemRow';
import { useOpenInTab, useTabGroup } from '@/navigation/groups';
import { videoGenreHref } from '@/navigation/openItem';
import { useOffline } from '@/net/reachability';
import { formatDuration } from '@/ui/format';
import {
  daySeed,
  GENRE_POOL_SIZE,
  MIN_GENRE_ITEMS,
  pickDailyGenres,
  SHORT_POOL_SIZE,
  shortOnTime,
  spotlightItems,
  spotlightTitle,
  useDay,
} from './dailyPicks';
import { browseGenres, GENRE_ROW_MAX, genreCount } from './genres';
import { recommendationRows } from './recommendations';

// Ideas for today. They need the server: offline they neither ask nor show.

function useToday() {
  const day = useDay();
  return { day, seed: daySeed(day, useSession()?.userId ?? '') };
}

export function BecauseYouWatched() {
  const online = !useOffline();
  const { data } = useMovieRecommendations(online);
  if (!online) return null;
  return recommendationRows(data).map(({ key, title, items }) => (
    <ItemRow key={key} title={title} items={items} shape="poster" />
  ));
}

const runtimeSubtitle = ({ RunTimeTicks }: BaseItemDto): string | null => formatDuration(RunTimeTicks);

export function ShortOnTime() {
  const online = !useOffline();
  const { seed } = useToday();
  const { data } = useShortMoviePool(SHORT_POOL_SIZE, online);
  const picks = shortOnTime(data, seed);
  return (
    online && <ItemRow title="Short on time" items={picks} shape="poster" tileSubtitle={runtimeSubtitle} />
  );
}

/** The first of these genres that has enough titles: the server may not have told their sizes. */
function GenreRow({ genres: [genre, ...others], day }: { genres: BaseItemDto[]; day: string }) {
  const { data } = useGenreOfDayItems(day, genre?.Id, GENRE_POOL_SIZE);
  if (!genre) return null;
  if (data && data.length < MIN_GENRE_ITEMS) return <GenreRow genres={others} day={day} />;
  return <ItemRow title={spotlightTitle(genre)} items={spotlightItems(data)} shape="poster" />;
}

export function GenreOfTheDay() {
  const online = !useOffline();
  const { day, seed } = useToday();
  const { data } = useVideoGenres(online);
  return online && <GenreRow genres={pickDailyGenres(data, seed)} day={day} />;
}

export function Genres() {
  const online = !useOffline();
  const group = useTabGroup();
  const open = useOpenInTab();
  const { data } = useVideoGenres(online);
  if (!online) return null;
  return (
    <ItemRow
      title="Genres"
      items={browseGenres(data, GENRE_ROW_MAX)}
      shape="thumb"
      titleOnArt
      tileSubtitle={genreCount}
      onPress={(genre) => {
        const href = videoGenreHref(group, genre);
        if (href) open(group, href);
      }}
    />
  );
}
