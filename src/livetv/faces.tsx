/*
 * Registers Live TV with the app's registries as soon as it is imported: a service, a settings
 * section, and either a TV menu tab or a library tile with a Home row. The larger parts go through
 * `onDemand`, and the service starts their loading after a delay.
 */
import { useState } from 'react';
import { useSession } from '@/accounts/session';
import { hasProviders } from '@/iptv/saved';
import { libraryTiles, services, settingsSections, tvMenu } from '@/registry/faces';
import { homeSections } from '@/registry/homeSections';
import { isTV } from '@/theme/flags';
import { LiveTvTile } from './libraryTile';
import { loadLiveTv, useLiveTvLoaded } from './load';
import { onDemand } from './onDemand';
import { LiveTvSection } from './settingsSection';

/** The first screen needs nothing of it. */
const LOAD_AFTER_MS = 4000;

services.register({
  id: 'liveTv',
  order: 30,
  signedIn: true,
  // The returned function cancels a load that is still waiting, but doesn't stop one that has
  // begun.
  start() {
    // Without a connection it comes with its first page.
    const timer = setTimeout(() => loadLiveTv().catch(() => {}), LOAD_AFTER_MS);
    return () => clearTimeout(timer);
  },
});

settingsSections.register({
  id: 'liveTv',
  order: 110,
  component: onDemand(
    (parts) => parts.ToldLiveTvSection,
    (props) => <LiveTvSection {...props} />,
  ),
});

const Row = onDemand((parts) => parts.LiveTvHomeRow);

/** Whoever has no provider isn't kept waiting for it. */
function HomeRow() {
  const session = useSession();
  // Decided once, when the row mounts. A provider added later shows the row through `isLoaded`
  // instead.
  const [isWanted] = useState(() => session !== null && hasProviders(session));
  const isLoaded = useLiveTvLoaded();
  return (isWanted || isLoaded) && <Row />;
}

if (isTV) {
  const tab = { group: '(live)', href: '/(tabs)/(live)/live-tv', label: 'Live TV', icon: 'tv' } as const;
  tvMenu.register({ id: 'live', order: 50, useShown: () => tab });
} else {
  const Tile = onDemand(
    (parts) => parts.ToldLiveTvTile,
    (props) => <LiveTvTile {...props} />,
  );
  // Made once, outside `useShown`, so each call returns the same object.
  const tile = {
    id: 'live',
    name: 'Live TV',
    draw: (place: Parameters<typeof LiveTvTile>[0]) => <Tile {...place} />,
  };
  libraryTiles.register({ id: 'live', order: 10, useShown: () => tile });
  homeSections.register({ id: 'builtin.liveTv', order: 22, component: HomeRow });
}
