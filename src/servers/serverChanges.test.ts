import { expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { acceptAddress, addOnTop, commitAddress, shiftAddress } from './serverChanges';

vi.mock('@/net/connection', () => ({ checkConnection: vi.fn() }));
vi.mock('@/net/reachability', () => ({ checkServer: vi.fn() }));

const { getState } = useSessionStore;
const OWN = ['https://den.example.org', 'https://other.example.org'];
const OFFERED = 'http://127.0.0.1:9';

test.each([
  ['typed', () => commitAddress('den', null, { url: OFFERED, kind: 'internal' }), [...OWN, OFFERED]],
  ['picked', () => acceptAddress('den', OFFERED), [OWN[0], OFFERED, OWN[1]]],
  ['told by the server and added', () => addOnTop('den', OFFERED), [OFFERED, ...OWN]],
  ['none of these, when others change places', () => shiftAddress('den', OWN[0] ?? '', 1), OWN.toReversed()],
])('an address on offer becomes the user’s own once it is %s', (_, change, own) => {
  getState().removeServer('den');
  const addresses = OWN.map((url) => ({ url, kind: 'external' as const }));
  addresses.splice(1, 0, { url: OFFERED, kind: 'external', found: true } as never);
  getState().addServer({ serverId: 'den', serverName: 'Den', addresses });
  change();
  const saved = getState().accounts.servers[0]?.addresses ?? [];
  expect(saved.filter(({ found }) => !found).map(({ url }) => url)).toEqual(own);
});
