import { setChannelLiteCheck, startIptvSync } from '@/iptv/port';
import { libraryTiles, services, tvMenu } from '@/registry/faces';
import { liteNow } from '@/settings/lite';
import { isTV } from '@/theme/flags';
import { LiveTvTile } from './libraryTile';

setChannelLiteCheck(liteNow);
services.register({ id: 'iptvSync', order: 30, signedIn: true, start: startIptvSync });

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
