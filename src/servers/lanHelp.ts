import { classifyAddress, isTenNet } from '@/accounts/addresses';
import { describeError } from '@/accounts/errors';
import { wait } from '@/basics/wait';
import { discoveryBackend } from './discoveryBackend';

/** The help that a failed connection calls for. */
export type LanHelpKind = 'lan-access' | 'lan-access-vpn' | 'vpn' | 'tailscale';

const LAN_RETRY_MS = 1500;
const ACCESS_TIMEOUT_MS = 1500;

const isOffline = (failure: unknown) => describeError(failure).kind === 'offline';

/** A sleeping network interface loses the first request to a host nearby: it gets a second one. */
export async function withLanRetry<T>(address: string, call: () => Promise<T>): Promise<T> {
  try {
    return await call();
  } catch (failure) {
    if (classifyAddress(address) !== 'lan' || !isOffline(failure)) throw failure;
    await wait(LAN_RETRY_MS);
    return call();
  }
}

function lanHelpFor(
  address: string,
  failure: unknown,
  asksLanAccess: boolean,
  vpnActive: boolean,
): LanHelpKind | null {
  if (!isOffline(failure)) return null;
  const network = classifyAddress(address);
  if (network !== 'lan') return network === 'tailscale' ? 'tailscale' : null;
  const throughVpn = vpnActive && isTenNet(address);
  if (asksLanAccess) return throughVpn ? 'lan-access-vpn' : 'lan-access';
  return throughVpn ? 'vpn' : null;
}

/** Null when the error's own text says all there is to say. */
export async function lanHelpAfterFailure(
  address: string,
  failure: unknown,
  backend = discoveryBackend,
): Promise<LanHelpKind | null> {
  if (!lanHelpFor(address, failure, true, true)) return null;
  const vpnActive = await backend.vpnActive().catch(() => false);
  const kind = lanHelpFor(address, failure, backend.asksLanAccess, vpnActive);
  if (kind !== 'lan-access' && kind !== 'lan-access-vpn') return kind;
  const access = await backend.lanAccess(ACCESS_TIMEOUT_MS).catch(() => 'unknown');
  return access === 'granted' ? lanHelpFor(address, failure, false, vpnActive) : kind;
}
