import { followConnection } from '@/iptv/comeBack';
import { setChannelLiteCheck } from '@/iptv/holds';
import { startProgrammeIndex } from '@/iptv/programmes/job';
import { whenProviderGoes } from '@/iptv/providers';
import { startIptvSync } from '@/iptv/sync/runner';
import { liteNow } from '@/settings/lite';
import { forgetProviderTracks } from '@/video/trackPreferences';

setChannelLiteCheck(liteNow);
whenProviderGoes(forgetProviderTracks);
startProgrammeIndex();
startIptvSync();
followConnection();

export { LiveTvHomeRow } from './homeRow';
export { LiveTvScreen } from './liveTvScreen';
export { ProviderScreen } from './providerForm';
export { ProvidersScreen } from './providersScreen';
export { ShareScreen } from './shareScreen';
export { ToldLiveTvSection } from './toldSettingsSection';
export { ToldLiveTvTile } from './toldTile';
export {
  FilmCategoryPage,
  FilmPage,
  FilmsPage,
  SeriesCategoryPage,
  SeriesPage,
  ShowPage,
} from './vod/pages';
