import { onDemand } from './onDemand';

export const LiveTvRoute = onDemand((parts) => parts.LiveTvScreen);
export const ProviderRoute = onDemand((parts) => parts.ProviderScreen);
export const ProvidersRoute = onDemand((parts) => parts.ProvidersScreen);
export const ShareRoute = onDemand((parts) => parts.ShareScreen);

export const FilmsRoute = onDemand((parts) => parts.FilmsPage);
export const FilmCategoryRoute = onDemand((parts) => parts.FilmCategoryPage);
export const FilmRoute = onDemand((parts) => parts.FilmPage);
export const SeriesRoute = onDemand((parts) => parts.SeriesPage);
export const SeriesCategoryRoute = onDemand((parts) => parts.SeriesCategoryPage);
export const ShowRoute = onDemand((parts) => parts.ShowPage);
