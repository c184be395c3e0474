import { addressNetwork } from '@/accounts/addresses';
import type { ServerConnection } from '@/net/connection';

export type ConnectionPlace = { text: string; tone: 'ok' | 'warning' | 'muted' };

/** Where the server is reached. */
export function connectionPlace(connection: ServerConnection | null): ConnectionPlace {
  if (!connection || connection.status === 'unknown')
    return { text: connection?.checking ? 'Checking' : 'Not checked yet', tone: 'muted' };
  const { status, url, kind } = connection;
  if (status === 'unreachable') return { text: 'Not connected', tone: 'warning' };
  if (url && addressNetwork(url) === 'tailscale') return { text: 'Tailscale', tone: 'ok' };
  return { text: kind === 'internal' ? 'Home network' : 'Internet', tone: 'ok' };
}
