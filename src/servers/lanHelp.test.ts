import { expect, test, vi } from 'vitest';
import { offlineError } from '@/accounts/errors';
import { discoveryBackend } from './discoveryBackend';
import { lanHelpAfterFailure, withLanRetry } from './lanHelp';

test.each([
  ['http://192.168.7.4', offlineError(), 2],
  ['https://media.example.org', offlineError(), 1],
  ['http://192.168.7.4', Object.assign(new Error(), { code: 'ECONNABORTED' }), 1],
])('%s is tried again only after a lost request nearby', async (address, failure, times) => {
  vi.useFakeTimers();
  const call = vi.fn().mockRejectedValue(failure);
  const outcome = withLanRetry(address, call).catch((error) => error);
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  expect(await outcome).toBe(failure);
  expect(call).toHaveBeenCalledTimes(times);
});

test.each([
  ['http://10.0.0.4', { vpn: true }, 'vpn'],
  ['http://10.0.0.4', { vpn: false }, null],
  ['http://den.tail1234.ts.net', {}, 'tailscale'],
  ['https://media.example.org', {}, null],
  ['http://192.168.7.4', { asks: true, access: 'denied' }, 'lan-access'],
  ['http://10.0.0.4', { asks: true, access: 'unknown', vpn: true }, 'lan-access-vpn'],
  ['http://10.0.0.4', { asks: true, access: 'granted', vpn: true }, 'vpn'],
  ['http://192.168.7.4', { asks: true, access: 'granted' }, null],
] as const)('help for %s with %o', async (address, facts, kind) => {
  const {
    vpn = false,
    asks = false,
    access = 'granted',
  } = facts as {
    vpn?: boolean;
    asks?: boolean;
    access?: 'granted' | 'denied' | 'unknown';
  };
  const backend = {
    ...discoveryBackend,
    asksLanAccess: asks,
    lanAccess: async () => access,
    vpnActive: async () => vpn,
  };
  expect(await lanHelpAfterFailure(address, offlineError(), backend)).toBe(kind);
  expect(await lanHelpAfterFailure(address, { status: 401 }, backend)).toBe(null);
});
