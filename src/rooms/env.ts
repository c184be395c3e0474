import { useEffect, useState } from 'react';
import { type NetworkFacts, readNetwork } from '@/platform/network';
import { nearbySupported } from '@/together/support';
import type { SheetEnv } from './facts';

/** Where the device is, as far as rooms nearby want to know. */
export function useSheetEnv(): SheetEnv {
  const [network, setNetwork] = useState<NetworkFacts | null>(null);
  useEffect(() => {
    if (nearbySupported) readNetwork().then(setNetwork, () => {});
  }, []);
  return { nearbyOn: nearbySupported, network };
}
