import { MIN_PREFIX, sameServerId, subnetHosts } from '@/accounts/addresses';
import type { NetworkInterface } from '@/platform/nativeModules';
import { type FoundServer, mergeServer, parsePublicInfo, parseUdpAnswer } from './foundServers';

// Two searches side by side: servers announce themselves, and every host near the device is asked.

/** Whether the app may reach hosts of the local network. */
export type LanAccess = 'granted' | 'denied' | 'unknown';

/** What a search needs of the device. */
export type DiscoveryBackend = {
  available: boolean;
  /** The system lets apps into the local network only with the user's leave. */
  asksLanAccess: boolean;
  udpSupported: boolean;
  /** Gathers announcements for that long; `blocked` when the system refused to listen. */
  udp(waitMs: number): Promise<{ answers: unknown[]; blocked: boolean }>;
  interfaces(): Promise<NetworkInterface[]>;
  lanAccess(timeoutMs: number): Promise<LanAccess>;
  vpnActive(): Promise<boolean>;
  openSettings(): Promise<void>;
  /** Rejects with a `status` when the host answered with an error. */
  fetchJson(url: string, signal: AbortSignal): Promise<unknown>;
};

export type DiscoveryResult = {
  servers: FoundServer[];
  /** Those that answered for themselves at their address. Anybody can announce a server. */
  reached: FoundServer[];
  lan: LanAccess;
};

const UDP_WAIT_MS = 2000;
const CONFIRM_TIMEOUT_MS = 1500;
const SCAN_PORT = 8096;
const SCAN_TIMEOUT_MS = 400;
const SCAN_CONCURRENCY = 64;
const SCAN_DEADLINE_MS = 4000;
const MAX_HOSTS = 2 ** (32 - MIN_PREFIX) - 2;
/** A host that refuses or doesn't exist takes longer than a system that lets nothing out. */
const FAST_FAIL_MS = 60;
const ENOUGH_PROBES = 20;
const MOSTLY = 0.9;

export function hostsToScan(interfaces: readonly NetworkInterface[]): string[] {
  const own = new Set(interfaces.map(({ address }) => address));
  const hosts = new Set<string>();
  for (const { address, prefix, netmask } of interfaces)
    for (const host of subnetHosts(address, prefix ?? netmask ?? '')?.hosts ?? [])
      if (!own.has(host) && hosts.size < MAX_HOSTS) hosts.add(host);
  return [...hosts];
}

const scanDeadlineFor = (hosts: number): number =>
  Math.max(SCAN_DEADLINE_MS, Math.ceil(hosts / SCAN_CONCURRENCY) * SCAN_TIMEOUT_MS + 500);

const infoUrl = (address: string) => `${address}/System/Info/Public`;

type Scan = {
  hosts: readonly string[];
  signal: AbortSignal;
  fetchJson: DiscoveryBackend['fetchJson'];
  onFound: (server: FoundServer) => void;
};
type ScanOutcome = { answered: boolean; finished: number; fastFailures: number };

/** Asks the hosts in their order, many at a time, until the deadline. */
async function scanHosts({ hosts, signal, fetchJson, onFound }: Scan): Promise<ScanOutcome> {
  const outcome = { answered: false, finished: 0, fastFailures: 0 };
  const end = AbortSignal.any([signal, AbortSignal.timeout(scanDeadlineFor(hosts.length))]);
  const waiting = hosts.values();

  async function ask(host: string) {
    const address = `http://${host}:${SCAN_PORT}`;
    const start = Date.now();
    try {
      const limit = AbortSignal.any([end, AbortSignal.timeout(SCAN_TIMEOUT_MS)]);
      const server = parsePublicInfo(address, await fetchJson(infoUrl(address), limit));
      outcome.answered = true;
      if (server && !end.aborted) onFound(server);
    } catch (failure) {
      if (typeof (failure as { status?: unknown } | null)?.status === 'number') outcome.answered = true;
      if (!end.aborted && Date.now() - start < FAST_FAIL_MS) outcome.fastFailures++;
    }
    if (!end.aborted) outcome.finished++;
  }
  const work = async () => {
    for (const host of waiting) {
      if (end.aborted) return;
      await ask(host);
    }
  };
  await Promise.all(Array.from({ length: SCAN_CONCURRENCY }, work));
  return outcome;
}

function inferLanAccess(native: LanAccess, { answered, finished, fastFailures }: ScanOutcome): LanAccess {
  if (answered) return 'granted';
  if (native !== 'unknown') return native;
  return finished >= ENOUGH_PROBES && fastFailures / finished >= MOSTLY ? 'denied' : 'unknown';
}

type DiscoveryOptions = {
  signal: AbortSignal;
  /** Told of each change with the whole list. */
  onServers?: (servers: FoundServer[]) => void;
};

export async function runDiscovery(
  backend: DiscoveryBackend,
  { signal, onServers }: DiscoveryOptions,
): Promise<DiscoveryResult> {
  let servers: FoundServer[] = [];
  const reached: FoundServer[] = [];
  const misleading = new Set<string>();

  const add = (server: FoundServer) => {
    const merged = mergeServer(servers, server);
    if (signal.aborted || merged === servers) return;
    servers = merged;
    onServers?.(servers);
  };
  /** Servers in containers and behind https often announce an address that leads nowhere from here. */
  const correct = ({ id }: FoundServer) => {
    const isIt = (it: FoundServer) => sameServerId(it.id, id);
    const better = reached.find(isIt);
    if (better && misleading.has(servers.find(isIt)?.address ?? '')) add({ ...better, source: 'udp' });
  };
  const addReached = (server: FoundServer) => {
    reached.push(server);
    add(server);
    correct(server);
  };

  async function confirm(announced: FoundServer) {
    const { address } = announced;
    const limit = AbortSignal.any([signal, AbortSignal.timeout(CONFIRM_TIMEOUT_MS)]);
    const body = await backend.fetchJson(infoUrl(address), limit).catch(() => null);
    const server = parsePublicInfo(address, body);
    if (server && sameServerId(server.id, announced.id)) return addReached({ ...server, source: 'udp' });
    misleading.add(address);
    correct(announced);
  }

  async function listen() {
    if (!backend.udpSupported) return { heard: false, blocked: false };
    const { answers, blocked } = await backend
      .udp(UDP_WAIT_MS)
      .catch(() => ({ answers: [], blocked: false }));
    const announced = answers.flatMap((answer) => parseUdpAnswer(answer) ?? []);
    if (signal.aborted) return { heard: false, blocked };
    for (const server of announced) if (!reached.some((it) => sameServerId(it.id, server.id))) add(server);
    await Promise.all(announced.map(confirm));
    return { heard: announced.length > 0, blocked };
  }

  async function scan() {
    const hosts = hostsToScan(await backend.interfaces().catch(() => []));
    return scanHosts({ hosts, signal, fetchJson: backend.fetchJson, onFound: addReached });
  }

  const [{ heard, blocked }, scanned] = await Promise.all([listen(), scan()]);
  const answered = heard || scanned.answered;
  return {
    servers,
    reached: servers.filter((server) =>
      reached.some((it) => sameServerId(it.id, server.id) && it.address === server.address),
    ),
    lan: inferLanAccess(blocked ? 'denied' : 'unknown', { ...scanned, answered }),
  };
}
