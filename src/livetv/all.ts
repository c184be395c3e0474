import { setChannelLiteCheck } from '@/iptv/holds';
import { connectIptv } from '@/iptv/host';
import { startProgrammeIndex } from '@/iptv/programmes/job';
import { diag } from '@/playback/diag';
import { liteNow } from '@/settings/lite';
import { forgetProviderTracks } from '@/video/trackPreferences';

setChannelLiteCheck(liteNow);
connectIptv({ diag, forgetTracks: forgetProviderTracks });
startProgrammeIndex();

export { LiveTvHomeRow } from './homeRow';
export { LiveTvScreen } from './liveTvScreen';
export { ProviderScreen } from './providerForm';
export { ProvidersScreen } from './providersScreen';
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
