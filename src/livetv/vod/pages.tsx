import { usePageParams } from '@/navigation/params';
import { VodCategoryScreen } from './categoryScreen';
import { FilmDetailScreen } from './filmScreen';
import { VodHomeScreen } from './homeScreen';
import { SeriesDetailScreen } from './seriesScreen';

// What the addresses of films and series say. `p` is the provider.

type HomeParams = { p?: string };
type CategoryParams = { category: string; p?: string; name?: string };
type TitleParams = { id: string; p?: string };

export function FilmsPage() {
  const { p } = usePageParams<HomeParams>();
  return <VodHomeScreen kind="film" providerId={p} />;
}

export function SeriesPage() {
  const { p } = usePageParams<HomeParams>();
  return <VodHomeScreen kind="series" providerId={p} />;
}

export function FilmCategoryPage() {
  const { category, p, name } = usePageParams<CategoryParams>();
  return <VodCategoryScreen kind="film" providerId={p} categoryId={category} name={name} />;
}

export function SeriesCategoryPage() {
  const { category, p, name } = usePageParams<CategoryParams>();
  return <VodCategoryScreen kind="series" providerId={p} categoryId={category} name={name} />;
}

export function FilmPage() {
  const { id, p } = usePageParams<TitleParams>();
  return <FilmDetailScreen id={id} providerId={p} />;
}

export function ShowPage() {
  const { id, p } = usePageParams<TitleParams>();
  return <SeriesDetailScreen id={id} providerId={p} />;
}
