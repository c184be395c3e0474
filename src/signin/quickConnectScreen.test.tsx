import { QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { queryClient } from '@/api/cache';
import { startServer } from '../../tests/unit/server';
import { QuickConnectScreen } from './quickConnectScreen';

vi.mock('@/servers/settingsPage', () => ({
  SettingsPage: ({ children }: { children: ReactNode }) => children,
}));

test('a server that does not answer has not switched Quick Connect off', async () => {
  const den = await startServer();
  const { api, ...family } = await den.account('family');
  useSessionStore.getState().signIn(family);
  queryClient.setDefaultOptions({ queries: { retry: false } });
  await den.fail({ path: '/QuickConnect/Enabled', status: 503, times: 1 });
  render(
    <QueryClientProvider client={queryClient}>
      <QuickConnectScreen />
    </QueryClientProvider>,
  );
  fireEvent.click(await screen.findByText('Retry'));
  await screen.findByLabelText('Quick Connect code');
  expect(screen.queryByText('Quick Connect is off')).toBeNull();
  await den.close();
});
