import { create } from 'zustand';
import { type AddressKind, isTrusted, wifiPreference, withMoved } from '@/accounts/addresses';
import { findServer, type SavedServer } from '@/accounts/book';
import { noteProbe } from '@/accounts/gatekeeper';
import {
  orderFor,
  type Pick,
  PROBE_TIMEOUT_MS,
  type ProbeResult,
  pickAddress,
  probeOne,
} from '@/accounts/probing';
import { probeSystemInfo } from '@/accounts/publicInfo';
import { useSessionStore } from '@/accounts/session';
import { askLocationPermission } from '@/platform/location';
import { knowsWifiName, readNetwork } from '@/platform/network';
import { createSerialRunner } from './gates';

// The network the device is on

export type NetworkSnapshot = {
  type: 'wifi' | 'cellular' | 'ethernet' | 'none' | 'unknown' | 'other';
  ssid: string | null;
};

export const networkSource = {
  available: knowsWifiName,
  async snapshot(): Promise<NetworkSnapshot | null> {
    try {
      const { type, ssid } = await readNetwork();
      return { type: type === 'vpn' ? 'other' : type, ssid: type === 'wifi' ? ssid : null };
    } catch {
      return null;
    }
  },
  /** Android tells the Wi-Fi's name only to apps that may know the location. */
  requestPermission: askLocationPermission,
};

// Which address of a server answers

export type ServerConnection = {
  status: 'unknown' | 'connected' | 'unreachable';
  checking: boolean;
  url: string | null;
  kind: AddressKind | null;
  /** What the server's Wi-Fi rule asked for. */
  wanted: AddressKind | null;
  /** The latest outcome for each address. */
  results: Record<string, ProbeResult>;
  checkedAt: number;
};

export const UNKNOWN_CONNECTION: ServerConnection = {
  status: 'unknown',
  checking: false,
  url: null,
  kind: null,
  wanted: null,
  results: {},
  checkedAt: 0,
};

const useConnectionStore = create<{ byServer: Record<string, ServerConnection> }>()(() => ({
  byServer: {},
}));

export const connectionOf = (serverId: string | null): ServerConnection =>
  (serverId !== null && useConnectionStore.getState().byServer[serverId]) || UNKNOWN_CONNECTION;

export const useConnection = (serverId: string | null): ServerConnection =>
  useConnectionStore(({ byServer }) => (serverId !== null && byServer[serverId]) || UNKNOWN_CONNECTION);

function patchConnection(serverId: string, patch: Partial<ServerConnection>): void {
  useConnectionStore.setState(({ byServer }) => ({
    byServer: { ...byServer, [serverId]: { ...(byServer[serverId] ?? UNKNOWN_CONNECTION), ...patch } },
  }));
}

/** Of all servers but this one, which is looked for at once. On another network they may answer elsewhere, or nowhere. */
export const forgetOtherConnections = (serverId: string | undefined): void =>
  useConnectionStore.setState(({ byServer }) => ({
    byServer: Object.fromEntries(Object.entries(byServer).filter(([id]) => id === serverId)),
  }));

const savedServer = (serverId: string) => findServer(useSessionStore.getState().accounts, serverId);

// A server that needs longer for an answer than the choice between its addresses may take

const PATIENT_MS = 20_000;
const slowServers = new Set<string>();

/** To be told of a server that has just let somebody in: if it doesn't answer at once, it is slow and not gone. */
export const expectSlow = (serverId: string): void => void slowServers.add(serverId);

/** Asks a server that didn't answer in time once more, without hurry, where it was last reached. */
export async function isOnlySlow(serverId: string): Promise<boolean> {
  const server = savedServer(serverId);
  if (!server?.lastUrl) return false;
  const result = await probeOne(server.lastUrl, server.id, probeSystemInfo, PATIENT_MS);
  noteProbe(server.id, result);
  if (result.ok && result.ms > PROBE_TIMEOUT_MS) slowServers.add(serverId);
  return result.ok;
}

async function pick(server: SavedServer, wanted: AddressKind | null, serverId: string): Promise<Pick> {
  const onResult = (result: ProbeResult) => {
    noteProbe(server.id, result);
    patchConnection(serverId, {
      results: { ...connectionOf(serverId).results, [result.url]: result },
    });
  };
  const order = orderFor(server.addresses.filter(isTrusted), server.mode, wanted);
  const picked = await pickAddress(order, server.id, probeSystemInfo, { onResult });
  const wasSlow = slowServers.delete(serverId);
  if (picked.address || !wasSlow) return picked;
  const last = order.filter(({ url }) => url === server.lastUrl);
  const late = await pickAddress(last, server.id, probeSystemInfo, { onResult, timeoutMs: PATIENT_MS });
  if (late.address) slowServers.add(serverId);
  return late;
}

/** Where to go on: a server behind an address may send everybody to another one, such as from http to https. */
function follow(serverId: string, { address, results }: Pick): string | null {
  // As it is now: the user may have edited it during the check.
  const server = savedServer(serverId);
  if (!server || !address) return null;
  const result = results.find((it) => it.url === address.url);
  const movedTo = result?.ok && result.movedTo;
  const { updateServer, setServerUrl } = useSessionStore.getState();
  if (movedTo && !server.addresses.some((it) => it.url === movedTo))
    updateServer(server.id, { addresses: withMoved(server.addresses, address, movedTo) });
  if (result?.ok) {
    const { name = server.name, version = server.version } = result;
    if (name !== server.name || version !== server.version) updateServer(server.id, { name, version });
  }
  const url = movedTo || address.url;
  setServerUrl(server.id, url);
  return url;
}

async function probeAddresses(server: SavedServer, serverId: string): Promise<boolean> {
  const ruled = server.mode === 'auto' && server.wifi.enabled && networkSource.available;
  const wanted = ruled ? wifiPreference(server.wifi, await networkSource.snapshot()) : null;
  const picked = await pick(server, wanted, serverId);
  const url = follow(serverId, picked);
  const urls = new Set(savedServer(serverId)?.addresses.map((it) => it.url));
  patchConnection(serverId, {
    checking: false,
    status: url ? 'connected' : 'unreachable',
    url,
    kind: picked.address?.kind ?? null,
    wanted,
    results: Object.fromEntries(
      Object.entries(connectionOf(serverId).results).filter(([tried]) => urls.has(tried)),
    ),
    checkedAt: Date.now(),
  });
  return url !== null;
}

async function checkAddresses(serverId: string): Promise<boolean> {
  const server = savedServer(serverId);
  if (!server) return false;
  patchConnection(serverId, { checking: true });
  try {
    return await probeAddresses(server, serverId);
  } catch {
    patchConnection(serverId, {
      checking: false,
      status: 'unreachable',
      url: null,
      kind: null,
      checkedAt: Date.now(),
    });
    return false;
  }
}

/** One check of a server at a time; whoever asks meanwhile gets the outcome of one more. */
function serverChecks(check: (serverId: string) => Promise<boolean>) {
  const outcomes = new Map<string, boolean>();
  const runners = new Map<string, ReturnType<typeof createSerialRunner>>();
  return async (serverId: string): Promise<boolean> => {
    let runner = runners.get(serverId);
    if (!runner) {
      runner = createSerialRunner(async () => {
        outcomes.set(serverId, false);
        outcomes.set(serverId, await check(serverId));
      });
      runners.set(serverId, runner);
    }
    await runner.request().catch(() => {});
    return outcomes.get(serverId) ?? false;
  };
}

const runCheck = serverChecks(checkAddresses);

/** Finds the address at which a server answers and moves the session there. */
export async function checkConnection(
  serverId: string | undefined = useSessionStore.getState().session?.serverId,
): Promise<boolean> {
  return serverId === undefined ? true : runCheck(serverId);
}
