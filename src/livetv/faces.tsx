import { setChannelLiteCheck } from '@/iptv/holds';
import { connectIptv } from '@/iptv/host';
import { startProgrammeIndex } from '@/iptv/programmes/job';
import { diag } from '@/playback/diag';
import { libraryTiles, services, tvMenu } from '@/registry/faces';
import { liteNow } from '@/settings/lite';
import { isTV } from '@/theme/flags';
import { forgetProviderTracks } from '@/video/trackPreferences';
import { LiveTvTile } from './libraryTile';

setChannelLiteCheck(liteNow);
connectIptv({ diag, forgetTracks: forgetProviderTracks });
services.register({ id: 'programmeIndex', order: 30, signedIn: true, start: startProgrammeIndex });

if (isTV)
  tvMenu.register({
    id: 'live',
    order: 50,
    useShown: () => ({ group: '(live)', href: '/(tabs)/(live)/live-tv', label: 'Live TV', icon: 'tv' }),
  });
else
  libraryTiles.register({
    id: 'live',
    order: 10,
    useShown: () => ({
      id: 'live',
      name: 'Live TV',
      draw: (place) => <LiveTvTile {...place} subtitle="Add an IPTV provider" />,
    }),
  });
