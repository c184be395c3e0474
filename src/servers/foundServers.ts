import { sameServerId } from '@/accounts/addresses';
import { isObject, parsed } from '@/basics/guards';
import { withoutEndSlashes } from '@/basics/slashes';

/** A server that a search of the local network found. */
export type FoundServer = {
  id: string;
  name: string;
  /** Null while only the server's own announcement is known. */
  version: string | null;
  address: string;
  /** Who told the address: the server itself, or a scan that reached it there. */
  source: 'udp' | 'scan';
};

const text = (value: unknown): string | null => (typeof value === 'string' && value.trim()) || null;

function cleanAddress(value: unknown): string | null {
  const address = withoutEndSlashes(text(value) ?? '');
  return /^https?:\/\/[^\s/?#]+(:\d+)?(\/[^\s?#]*)?$/i.test(address) ? address : null;
}

/** What a server announces of itself. */
export function parseUdpAnswer(answer: unknown): FoundServer | null {
  const record = typeof answer === 'string' ? parsed(answer) : answer;
  if (!isObject(record)) return null;
  const id = text(record.Id);
  const address = cleanAddress(record.Address);
  return id && address
    ? { id, name: text(record.Name) ?? 'Jellyfin', version: null, address, source: 'udp' }
    : null;
}

/** What a server answers at an address. */
export function parsePublicInfo(address: string, info: unknown): FoundServer | null {
  if (!isObject(info) || info.ProductName !== 'Jellyfin Server') return null;
  const id = text(info.Id);
  const cleaned = cleanAddress(address);
  if (!id || !cleaned) return null;
  return {
    id,
    name: text(info.ServerName) ?? 'Jellyfin',
    version: text(info.Version),
    address: cleaned,
    source: 'scan',
  };
}

/** Gives the very same list when nothing changes. An address that the server announced outlives a scanned one. */
export function mergeServer(list: FoundServer[], server: FoundServer): FoundServer[] {
  const known = list.find((it) => sameServerId(it.id, server.id));
  if (!known) return [...list, server];
  const outranked = known.source === 'udp' && server.source === 'scan';
  const { id, address, source } = outranked ? known : server;
  const keepsName = known.source === 'scan' && server.source === 'udp';
  const merged: FoundServer = {
    id,
    name: (keepsName ? '' : server.name) || known.name,
    version: server.version ?? known.version,
    address,
    source,
  };
  const changed = (Object.keys(merged) as (keyof FoundServer)[]).some((key) => merged[key] !== known[key]);
  return changed ? list.map((it) => (it === known ? merged : it)) : list;
}
