import { hasVpnInterface } from '@/accounts/addresses';
import { discovery } from '@/platform/discovery';
import type { NetworkInterface } from '@/platform/nativeModules';
import { readNetwork } from '@/platform/network';
import { openAppSettings } from '@/platform/openUrl';
import type { DiscoveryBackend } from './discovery';

async function fetchJson(url: string, signal: AbortSignal): Promise<unknown> {
  const answer = await fetch(url, { headers: { Accept: 'application/json' }, signal });
  if (!answer.ok) throw Object.assign(new Error(`HTTP ${answer.status}`), { status: answer.status });
  return answer.json();
}

/** The network in use comes first, so that its hosts are asked first. */
async function interfaces(): Promise<NetworkInterface[]> {
  const found: NetworkInterface[] = [];
  try {
    const { type, ipAddress, subnet } = await readNetwork();
    if ((type === 'wifi' || type === 'ethernet') && ipAddress && subnet)
      found.push({ address: ipAddress, netmask: subnet });
    for (const it of discovery?.interfaces() ?? [])
      if (!found.some(({ address }) => address === it.address)) found.push(it);
  } catch {
    // What was learned so far still serves.
  }
  return found;
}

async function vpnActive(): Promise<boolean> {
  try {
    return hasVpnInterface(discovery?.interfaces() ?? []) || (await readNetwork()).type === 'vpn';
  } catch {
    return false;
  }
}

export const discoveryBackend: DiscoveryBackend = {
  available: true,
  asksLanAccess: false,
  udpSupported: discovery?.udpSupported === true,
  udp: async (waitMs) => ({ answers: (await discovery?.discover(waitMs)) ?? [], blocked: false }),
  interfaces,
  lanAccess: async () => 'granted',
  vpnActive,
  openSettings: openAppSettings,
  fetchJson,
};

export const openLanSettings = (): void => {
  discoveryBackend.openSettings().catch(() => {});
};
