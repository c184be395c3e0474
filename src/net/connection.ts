import { create } from 'zustand';
import {
  type AddressKind,
  addressNetwork,
  isTrusted,
  type ServerAddress,
  subnetHosts,
  wifiPreference,
  withMoved,
} from '@/accounts/addresses';
import { findServer, type SavedServer } from '@/accounts/book';
import { noteProbe } from '@/accounts/gatekeeper';
import {
  firstToAnswer,
  orderFor,
  type Pick,
  PROBE_TIMEOUT_MS,
  type ProbeResult,
  pickAddress,
  probeOne,
} from '@/accounts/probing';
import { probeSystemInfo } from '@/accounts/publicInfo';
import { useSessionStore } from '@/accounts/session';
import { inTime } from '@/basics/wait';
import { askLocationPermission } from '@/platform/location';
import { knowsWifiName, type NetworkFacts, readNetwork } from '@/platform/network';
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

const UNKNOWN_NETWORK: NetworkFacts = { type: 'unknown', ssid: null, ipAddress: null, subnet: null };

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

/** Where to go on: a server behind an address may send everybody to another one, such as from http to https. */
function follow(serverId: string, { address, results }: Pick): string | null {
  // As it is now: the user may have edited it during the check.
  const server = savedServer(serverId);
  if (!server || !address) return null;
  const result = results.find((it) => it.url === address.url);
  const movedTo = result?.ok && result.movedTo;
  const { updateServer, setServerUrl } = useSessionStore.getState();
  if (movedTo && !server.addresses.some((it) => it.url === movedTo && isTrusted(it)))
    updateServer(server.id, { addresses: withMoved(server.addresses, address, movedTo) });
  if (result?.ok) {
    const { name = server.name, version = server.version } = result;
    if (name !== server.name || version !== server.version) updateServer(server.id, { name, version });
  }
  const url = movedTo || address.url;
  setServerUrl(server.id, url);
  return url;
}

function conclude(serverId: string, picked: Pick, wanted: AddressKind | null): boolean {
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

/** The addresses at which nobody has said anything yet, neither yes nor no. */
const silentOf = (order: ServerAddress[], { results }: Pick): ServerAddress[] =>
  order.filter(({ url }) => results.some((it) => it.url === url && !it.ok && it.reason === 'timeout'));

/** Whether somebody may be there who is only slow: a home network is hardly reached from outside of it. */
async function isNear({ url }: ServerAddress): Promise<boolean> {
  const { type, ipAddress, subnet } = await readNetwork().catch(() => UNKNOWN_NETWORK);
  if (type === 'none') return false;
  if (addressNetwork(url) !== 'home') return true;
  const { hostname } = new URL(url);
  const isNumber = /^[\d.]+$/.test(hostname);
  const neighbours = type === 'wifi' && isNumber && ipAddress && subnet && subnetHosts(ipAddress, subnet);
  return neighbours ? neighbours.hosts.includes(hostname) : type !== 'cellular';
}

/** A server may sleep, or be far away. Somebody who waits for it wonders after about as long. */
const PATIENCE_MS = 12_000;

const lateAnswers = new Map<string, Promise<boolean>>();

/** Whether a server that was silent when it was checked answers after all. */
export const answersLate = (serverId: string): Promise<boolean> =>
  lateAnswers.get(serverId) ?? Promise.resolve(false);

const noteFor = (serverId: string) => (result: ProbeResult) => {
  noteProbe(serverId, result);
  patchConnection(serverId, {
    results: { ...connectionOf(serverId).results, [result.url]: result },
  });
};

async function listen(serverId: string, silent: ServerAddress[], wanted: AddressKind | null) {
  const { checkedAt } = connectionOf(serverId);
  const options = { onResult: noteFor(serverId), timeoutMs: PATIENCE_MS };
  const late = await firstToAnswer(silent, serverId, probeSystemInfo, options);
  const now = connectionOf(serverId);
  const isConnected = now.checkedAt !== checkedAt && now.status === 'connected';
  return isConnected || conclude(serverId, late, wanted);
}

async function probeAddresses({ mode, wifi, addresses }: SavedServer, serverId: string): Promise<boolean> {
  const ruled = mode === 'auto' && wifi.enabled && networkSource.available;
  const wanted = ruled ? wifiPreference(wifi, await networkSource.snapshot()) : null;
  const order = orderFor(addresses.filter(isTrusted), mode, wanted);
  const options = { onResult: noteFor(serverId) };
  const picked = await pickAddress(order, serverId, probeSystemInfo, options);
  const silent = picked.address ? [] : silentOf(order, picked);
  const isOpen = (await Promise.all(silent.map(isNear))).includes(true);
  const answers = !isOpen && conclude(serverId, picked, wanted);
  if (silent.length) lateAnswers.set(serverId, listen(serverId, silent, wanted));
  else lateAnswers.delete(serverId);
  return answers;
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

/**
 * For a stream that stands still. The address in use is left only if it stays silent for a good while after another has
 * answered: a slow line, or a server that wakes up, keeps them all back.
 */
export async function leaveSilentAddress(): Promise<void> {
  const { session } = useSessionStore.getState();
  const server = session && savedServer(session.serverId);
  if (!server) return;
  const { serverId, serverUrl: url } = session;
  const others = orderFor(server.addresses.filter(isTrusted), server.mode, null).filter(
    (it) => it.url !== url,
  );
  if (!others.length) return;
  const onResult = noteFor(serverId);
  const asked = probeOne(url, serverId, probeSystemInfo, PATIENCE_MS);
  const other = await firstToAnswer(others, serverId, probeSystemInfo, { onResult, timeoutMs: PATIENCE_MS });
  const result = await inTime(asked, PROBE_TIMEOUT_MS, { url, ok: false, reason: 'timeout' });
  if (!other.address || result.ok || useSessionStore.getState().session?.serverUrl !== url) return;
  onResult(result);
  conclude(serverId, other, connectionOf(serverId).wanted);
}
