import { QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { queryClient } from '@/api/cache';
import { openSignIn } from '@/servers/signInTarget';
import { startServer } from '../../tests/unit/server';
import { LoginScreen } from './loginScreen';
import { QuickConnectScreen } from './quickConnectScreen';

vi.mock('@/servers/settingsPage', () => ({
  SettingsPage: ({ children }: { children: ReactNode }) => children,
}));

let den: Awaited<ReturnType<typeof startServer>>;
beforeAll(async () => {
  den = await startServer();
});
afterAll(() => den.close());

const INSETS = { top: 0, right: 0, bottom: 0, left: 0 };
const show = (page: ReactNode) =>
  render(
    <SafeAreaInsetsContext value={INSETS}>
      <QueryClientProvider client={queryClient}>{page}</QueryClientProvider>
    </SafeAreaInsetsContext>,
  );

test('a server that does not answer has not switched Quick Connect off', async () => {
  const { api, ...family } = await den.account('family');
  useSessionStore.getState().signIn(family);
  queryClient.setDefaultOptions({ queries: { retry: false } });
  await den.fail({ path: '/QuickConnect/Enabled', status: 503, times: 1 });
  show(<QuickConnectScreen />);
  fireEvent.click(await screen.findByText('Retry'));
  await screen.findByLabelText('Quick Connect code');
  expect(screen.queryByText('Quick Connect is off')).toBeNull();
});

test('nor does it have a TV without Quick Connect at the sign-in', async () => {
  openSignIn({ url: den.url, serverId: den.id, serverName: 'Den', version: null }, false);
  await den.fail({ path: '/QuickConnect/Enabled', status: 503, times: 1 });
  show(<LoginScreen />);
  await screen.findByText('Use Quick Connect');
});
