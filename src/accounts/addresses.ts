import { withoutEndSlashes } from '@/basics/slashes';

export type AddressKind = 'internal' | 'external';
export type ConnectionMode = 'auto' | AddressKind;

/** The order of a server's list is the user's, and the order of preference. */
export type ServerAddress = {
  url: string;
  kind: AddressKind;
  /** Learned from a search of the local network or a link, and not confirmed by the user. */
  found?: boolean;
  /** The user was asked whether it is one of the server's, and didn't say yes. */
  asked?: boolean;
  /** When the server was last reached here, in ms since the epoch. */
  lastOkAt?: number;
};

/** The Wi-Fi networks that count as home. */
export type WifiRule = { enabled: boolean; ssids: string[] };
export const NO_WIFI_RULE: WifiRule = { enabled: false, ssids: [] };

export type HostClass = 'loopback' | 'lan' | 'tailscale' | 'public';
export type AddressNetwork = 'home' | 'tailscale' | 'internet';

// Base URLs

const URL_PARTS = /^(https?):\/\/([^/?#]*)([^?#]*)/i;

export function normalizeServerUrl(text: string): string | null {
  const [, scheme = '', host = '', path = ''] = URL_PARTS.exec(text.trim()) ?? [];
  if (!/^([a-z\d.-]+|\[[a-f\d:.]+\])(:\d+)?$/i.test(host)) return null;
  if (Number(/:(\d+)$/.exec(host)?.[1] ?? 0) > 65535) return null;
  const base = withoutEndSlashes(withoutEndSlashes(path).replace(/\/web(\/index\.html)?$/i, ''));
  return `${scheme}://${host}`.toLowerCase() + base;
}

/** The base URLs that a typed text may mean, in the order to try. */
export function serverUrlCandidates(text: string): string[] {
  const typed = text.trim();
  if (!typed || /\s/.test(typed)) return [];
  const forms = /^[a-z][a-z\d+.-]*:\/\//i.test(typed) ? [typed] : [`https://${typed}`, `http://${typed}`];
  return [...new Set(forms.map(normalizeServerUrl).filter((url) => url !== null))];
}

const comparable = (url: string) =>
  withoutEndSlashes(url.trim()).replace(/^[a-z]+:\/\/[^/]*/i, (start) => start.toLowerCase());

export const sameUrl = (a: string, b: string): boolean => comparable(a) === comparable(b);

/** Whether a request to the address goes to the server at that base URL. */
export const isUnder = (url: string, baseUrl: string): boolean =>
  url.startsWith(baseUrl) && (url.length === baseUrl.length || /[/?]/.test(url.charAt(baseUrl.length)));

/** Servers write their ids with dashes or without. */
export const normalizeId = (id: string) => id.replaceAll('-', '').toLowerCase();

export const sameServerId = (a: string | null | undefined, b: string | null | undefined): boolean =>
  !!a && !!b && normalizeId(a) === normalizeId(b);

// Address lists

export function addAddress(
  addresses: readonly ServerAddress[],
  url: string,
  kind?: AddressKind,
): ServerAddress[] {
  if (addresses.some((it) => sameUrl(it.url, url))) return [...addresses];
  return [...addresses, { url, kind: kind ?? guessKind(url) }];
}

export function moveAddress(addresses: readonly ServerAddress[], from: number, to: number): ServerAddress[] {
  const moved = [...addresses];
  const entry = addresses[from];
  if (!entry || !addresses[to] || from === to) return moved;
  moved.splice(from, 1);
  moved.splice(to, 0, entry);
  return moved;
}

/**
 * Whether the account's key may go there: only where the user typed or confirmed the address. Any host can repeat a server's
 * public id, so all others are only offered.
 */
export const isTrusted = ({ found }: ServerAddress): boolean => !found;

/** From now on the address counts as the user's own, also if it was found. */
export const withOwn = (addresses: readonly ServerAddress[], url: string): ServerAddress[] =>
  addAddress(addresses, url).map((it) =>
    it.found && sameUrl(it.url, url) ? { ...it, found: undefined, asked: undefined } : it,
  );

/** With the address to which a server sends whoever asks at another of its addresses. */
export const withMoved = (
  addresses: readonly ServerAddress[],
  { url, kind }: ServerAddress,
  movedTo: string,
): ServerAddress[] =>
  addresses.some((it) => it.url === movedTo)
    ? withOwn(addresses, movedTo)
    : addresses.flatMap((it) => (it.url === url ? [{ url: movedTo, kind }, it] : it));

// Which network an address belongs to

function hostOf(text: string): string {
  const [, host = ''] =
    /^(?:[a-z][a-z\d+.-]*:\/\/)?(?:[^/?#@]*@)?(\[[^\]]*\]|[^/:?#]*)/i.exec(text.trim()) ?? [];
  return host
    .toLowerCase()
    .replace(/^\[|\]$/g, '')
    .replace(/\.$/, '');
}

export function classifyAddress(urlOrHost: string): HostClass {
  const host = hostOf(urlOrHost);
  if (!host) return 'public';
  if (host === 'localhost' || host === '::1') return 'loopback';
  if (host.endsWith('.ts.net')) return 'tailscale';
  if (/\.(local|lan|home|internal|localdomain|home\.arpa)$/.test(host)) return 'lan';
  const ip = parseIPv4(host);
  if (ip !== null) {
    if (ip >>> 24 === 127) return 'loopback';
    if (isTailscaleIPv4(ip)) return 'tailscale';
    return isPrivateIPv4(ip) ? 'lan' : 'public';
  }
  if (!host.includes(':')) return host.includes('.') ? 'public' : 'lan';
  if (host.startsWith('fd7a:115c:a1e0:')) return 'tailscale';
  return /^(fe8|fe9|fea|feb|fc|fd)/.test(host) ? 'lan' : 'public';
}

export function addressNetwork(url: string): AddressNetwork {
  const host = classifyAddress(url);
  if (host === 'tailscale') return 'tailscale';
  return host === 'public' ? 'internet' : 'home';
}

export const guessKind = (url: string): AddressKind =>
  addressNetwork(url) === 'home' ? 'internal' : 'external';

const isTailscaleIPv4 = (ip: number): boolean => ip >>> 22 === 401;

export function isTenNet(url: string): boolean {
  const ip = parseIPv4(hostOf(url));
  return ip !== null && ip >>> 24 === 10;
}

export const hasVpnInterface = (
  interfaces: readonly { name?: string | null; address?: string | null }[],
): boolean =>
  interfaces.some(
    ({ name, address }) =>
      /^(utun|tun|wg|ppp|ipsec|tailscale)/i.test(name ?? '') && parseIPv4(address ?? '') !== null,
  );

// IPv4 addresses as unsigned 32-bit numbers

/** The scan of a local network never covers more than the /22 around the device. */
export const MIN_PREFIX = 22;

function parseIPv4(text: string): number | null {
  const parts = text.trim().split('.');
  if (parts.length !== 4 || !parts.every((part) => /^\d{1,3}$/.test(part) && Number(part) <= 255))
    return null;
  return parts.reduce((ip, part) => ip * 256 + Number(part), 0);
}

const formatIPv4 = (ip: number): string => [24, 16, 8, 0].map((bits) => (ip >>> bits) & 255).join('.');

export function prefixOf(value: number | string): number | null {
  if (typeof value === 'number') return Number.isInteger(value) && value >= 0 && value <= 32 ? value : null;
  const text = value.trim().replace(/^\//, '');
  if (/^\d{1,2}$/.test(text)) return prefixOf(Number(text));
  const mask = parseIPv4(text);
  if (mask === null) return null;
  const prefix = Math.clz32(~mask);
  return maskOf(prefix) === mask ? prefix : null;
}

const maskOf = (prefix: number) => 2 ** 32 - 2 ** (32 - prefix);

const isPrivateIPv4 = (ip: number): boolean =>
  ip >>> 24 === 10 || ip >>> 20 === 0xac1 || ip >>> 16 === 0xc0a8 || ip >>> 16 === 0xa9fe;

export type Subnet = { network: number; prefix: number; broadcast: number; hosts: string[] };

/** The other hosts of a private network, the nearest neighbours first. */
export function subnetHosts(ipText: string, prefixOrMask: number | string): Subnet | null {
  const ip = parseIPv4(ipText);
  const given = prefixOf(prefixOrMask);
  if (ip === null || given === null || given > 30 || !isPrivateIPv4(ip)) return null;
  const prefix = Math.max(given, MIN_PREFIX);
  const size = 2 ** (32 - prefix);
  const network = Math.floor(ip / size) * size;
  const broadcast = network + size - 1;
  const hosts: string[] = [];
  for (let distance = 1; distance < size; distance++)
    for (const host of [ip - distance, ip + distance])
      if (host > network && host < broadcast) hosts.push(formatIPv4(host));
  return { network, prefix, broadcast, hosts };
}

// Wi-Fi rule

export const cleanSsids = (names: readonly string[]): string[] => [
  ...new Set(names.map((name) => name.trim()).filter(Boolean)),
];

export const parseSsidList = (text: string): string[] => cleanSsids(text.split(/[,\r\n]/));

/** Which kind of address to try first on this network. */
export function wifiPreference(
  rule: WifiRule | null | undefined,
  network: { type: string; ssid: string | null } | null,
): AddressKind | null {
  if (!rule?.enabled || !network) return null;
  const home = cleanSsids(rule.ssids);
  if (!home.length) return null;
  if (network.type === 'cellular') return 'external';
  const name = network.type === 'wifi' && network.ssid?.trim();
  if (!name) return null;
  return home.includes(name) ? 'internal' : 'external';
}
