import type { AddressKind } from '@/accounts/addresses';
import type { ServerConnection } from './connection';

export const KIND_LABEL: Record<AddressKind, string> = {
  internal: 'Home network (internal)',
  external: 'Internet (external)',
};

/** How a server is reached, in words. */
type ConnectionLine = { text: string; detail: string | null; tone: 'ok' | 'warning' | 'muted' };

export function connectionLine(connection: ServerConnection): ConnectionLine {
  if (connection.status === 'unknown')
    return {
      text: connection.checking ? 'Checking the addresses' : 'Not checked yet',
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
