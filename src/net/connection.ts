import axios from 'axios';
import { create } from 'zustand';
import { type AddressKind, wifiPreference } from '@/accounts/addresses';
import { findServer, type SavedServer } from '@/accounts/book';
import { orderFor, type ProbeResult, pickAddress } from '@/accounts/probing';
import { useSessionStore } from '@/accounts/session';
import { noteProbe } from '@/accounts/wrongServer';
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

export const useConnectionStore = create<{ byServer: Record<string, ServerConnection> }>()(() => ({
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

/** A plain request: whoever answers learns nothing of the account. */
export async function probeSystemInfo(baseUrl: string, timeoutMs: number): Promise<{ id: string | null }> {
  const { data } = await axios.get(`${baseUrl}/System/Info/Public`, { timeout: timeoutMs });
  return { id: typeof data?.Id === 'string' ? data.Id : null };
}

const savedServer = (serverId: string) => findServer(useSessionStore.getState().accounts, serverId);

async function probeAddresses(server: SavedServer, serverId: string): Promise<boolean> {
  const ruled = server.mode === 'auto' && server.wifi.enabled && networkSource.available;
  const wanted = ruled ? wifiPreference(server.wifi, await networkSource.snapshot()) : null;
  const { address } = await pickAddress(
    orderFor(server.addresses, server.mode, wanted),
    server.id,
    probeSystemInfo,
    {
      onResult(result) {
        noteProbe(server.id, result);
        patchConnection(serverId, {
          results: { ...connectionOf(serverId).results, [result.url]: result },
        });
      },
    },
  );
  if (address) useSessionStore.getState().setServerUrl(server.id, address.url);
  const urls = new Set(savedServer(serverId)?.addresses.map(({ url }) => url));
  patchConnection(serverId, {
    checking: false,
    status: address ? 'connected' : 'unreachable',
    url: address?.url ?? null,
    kind: address?.kind ?? null,
    wanted,
    results: Object.fromEntries(
      Object.entries(connectionOf(serverId).results).filter(([url]) => urls.has(url)),
    ),
    checkedAt: Date.now(),
  });
  return address !== null;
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

// What the screens say of it

export const KIND_LABEL: Record<AddressKind, string> = {
  internal: 'Home network (internal)',
  external: 'Internet (external)',
};

export type ConnectionLine = { text: string; detail: string | null; tone: 'ok' | 'warning' | 'muted' };

export function connectionLine(connection: ServerConnection | null): ConnectionLine {
  if (!connection || connection.status === 'unknown')
    return {
      text: connection?.checking ? 'Checking the addresses' : 'Not checked yet',
      detail: null,
      tone: 'muted',
    };
  const { status, kind, wanted, results } = connection;
  if (status === 'connected' && kind) {
    const other = wanted !== null && wanted !== kind;
    return {
      text: `Connected through ${KIND_LABEL[kind]}`,
      detail: other
        ? `The Wi-Fi rule asks for the ${wanted} address, but it does not answer. The app uses the ${kind} address.`
        : null,
      tone: other ? 'warning' : 'ok',
    };
  }
  const stranger = Object.values(results).some((it) => !it.ok && it.reason === 'wrong-server');
  return {
    text: 'No address answers',
    detail: stranger
      ? 'A different Jellyfin server answers at one address. The app does not send your sign-in there.'
      : 'Check that this device is online and that the server runs.',
    tone: 'warning',
  };
}
