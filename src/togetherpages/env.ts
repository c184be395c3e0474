import { useEffect, useState } from 'react';
import { type NetworkFacts, readNetwork } from '@/platform/network';
import { useTogetherStore } from '@/together/store';
import { nearbySupported } from '@/together/support';
import type { SheetEnv } from './facts';

const HELP_DELAY_MS = 8000;

/** Where the device is, as far as rooms nearby want to know. */
export function useSheetEnv(): SheetEnv {
  const [network, setNetwork] = useState<NetworkFacts | null>(null);
  useEffect(() => {
    if (nearbySupported) readNetwork().then(setNetwork, () => {});
  }, []);
  return { nearbyOn: nearbySupported, network, needsHelp: useLongSearch() };
}

function useLongSearch(): boolean {
  const since = useTogetherStore(({ browsingSince }) => browsingSince);
  const [longSince, setLongSince] = useState<number | null>(null);
  useEffect(() => {
    if (since === null) return;
    const timer = setTimeout(() => setLongSince(since), since + HELP_DELAY_MS - Date.now());
    return () => clearTimeout(timer);
  }, [since]);
  return since !== null && longSince === since;
}
