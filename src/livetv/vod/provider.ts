import { useActiveProviderId, useProviders } from '@/iptv/hooks';
import type { IptvProvider } from '@/iptv/records';

/** Whose films and series a page shows: the provider that its address names, else the one that is in use. */
export function useVodProvider(named: string | undefined): IptvProvider | undefined {
  const active = useActiveProviderId();
  const wanted = named || active;
  return useProviders().find(({ id }) => id === wanted);
}
