import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { wrapper } from '../../tests/unit/queries';
import { startServer } from '../../tests/unit/server';
import { GenreOfTheDay } from './dailyRows';

vi.mock('@/browse/itemRow', () => ({
  ItemRow: ({ title, items }: { title: string; items: BaseItemDto[] }) =>
    items.length > 0 && <p>{`${title}, ${items.length}`}</p>,
}));

test('a genre of one film is never that of the day, though the server gives each the totals of all', async () => {
  const server = await startServer();
  const { api, ...session } = await server.account('family');
  useSessionStore.getState().signIn(session);
  // This day would pick "Short".
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 0, 3) });
  render(<GenreOfTheDay />, { wrapper });
  const row = await screen.findByText(/^Genre of the day/);
  expect(Number(row.textContent?.split(', ')[1])).toBeGreaterThan(3);
  vi.useRealTimers();
  await server.close();
});
